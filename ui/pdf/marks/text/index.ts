import type { TextBox } from '#core/schemas/annotations';
import { boundsOf, cornersOf } from '../geometry.ts';
import type { EditableKind } from '../kind.ts';
import { fontOf, layOutTextBox } from './layout.ts';

/** The font comes in pieces. Drawn too early, a fallback's letters would stay in the PDF for good. */
export async function loadFonts(boxes: TextBox[]): Promise<void> {
  await Promise.all(boxes.map((box) => document.fonts.load(fontOf(box), box.text)));
}

export const textBox: EditableKind<TextBox> = {
  bounds: (box, page) => boundsOf(cornersOf(layOutTextBox(box, page).frame), box.fontSize),
  draw(paper, box, page) {
    paper.save();
    paper.font = fontOf(box);
    paper.textRendering = 'geometricPrecision';
    paper.fillStyle = box.color;
    const ascent = paper.measureText('').fontBoundingBoxAscent;
    for (const word of layOutTextBox(box, page).words) paper.fillText(word.text, word.x, word.y + ascent);
    paper.restore();
  },
  style: ({ color, fontSize }) => ({ color, size: fontSize }),
  restyle: (box, { color = box.color, size = box.fontSize }) => ({ ...box, color, fontSize: size }),
};
