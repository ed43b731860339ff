// Marks are measured from the top left of the page as it is shown. When another program turns, crops or scales
// the page, they must be measured anew to stay at their words.
import { DEFAULT_TEXT_WIDTH, type PageAnnotations, type TextBox } from '#core/schemas/annotations';
import { clamp } from './clamp.ts';

export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

/** What another program has done to a page, in page units. */
export interface PageMove {
  /** From each point's old place to its new one. */
  matrix: Matrix;
  /** Of the page as it is shown now. */
  width: number;
  height: number;
}

interface Point {
  x: number;
  y: number;
}

const LINE_HEIGHT = 1.45;
/** Of a letter, in its font's size. Those from Hangul's first on are about square. */
const widthOf = (letter: string) => (letter < '\u1100' ? 0.6 : 1);
/** A highlight beyond the edge of a cropped page can't be seen, but keeps its words. */
const THINNEST = 0.01;

/** As the pen records them. */
const hundredths = (value: number) => Math.round(value * 100) / 100;

export const movedPoint = ([a, b, c, d, e, f]: Matrix, { x, y }: Point): Point => ({
  x: a * x + c * y + e,
  y: b * x + d * y + f,
});

const scaleOf = ([a, b]: Matrix) => Math.hypot(a, b);

/** About the size of what is written in a box, which can be far narrower than the box. */
function writtenSize({ text, fontSize, width = DEFAULT_TEXT_WIDTH }: TextBox) {
  const lines = text
    .split('\n')
    .map((line) => [...line].reduce((sum, letter) => sum + widthOf(letter) * fontSize, 0));
  const rows = lines.reduce((sum, line) => sum + Math.max(1, Math.ceil(line / width)), 0);
  return { width: Math.min(width, Math.max(...lines)), height: rows * fontSize * LINE_HEIGHT };
}

/** A box that reaches beyond the page would be pushed back onto it, away from its place. Its words may need less. */
function withinPage(box: TextBox, page: { width: number }): TextBox {
  const room = page.width - box.x;
  const { width = DEFAULT_TEXT_WIDTH } = box;
  return width > room && writtenSize(box).width <= room ? { ...box, width: hundredths(room) } : box;
}

/** Its words stay upright. On a page that was turned, their middle stays where it was, unless they would be cut off. */
function movedText(box: TextBox, { matrix, ...page }: PageMove): TextBox {
  const isUpright = matrix[0] > 0 && matrix[3] > 0;
  if (isUpright) {
    const { x, y } = movedPoint(matrix, box);
    const moved = { ...box, x: hundredths(x), y: hundredths(y) };
    const scale = scaleOf(matrix);
    if (scale === 1) return moved;
    const { fontSize, width = DEFAULT_TEXT_WIDTH } = box;
    return { ...moved, fontSize: hundredths(fontSize * scale), width: hundredths(width * scale) };
  }
  const { width, height } = writtenSize(box);
  const middle = movedPoint(matrix, { x: box.x + width / 2, y: box.y });
  return {
    ...box,
    x: hundredths(clamp(middle.x - width / 2, 0, Math.max(0, page.width - width))),
    y: hundredths(clamp(middle.y, height / 2, Math.max(height / 2, page.height - height / 2))),
  };
}

export function movedMarks({ strokes, texts, highlights }: PageAnnotations, move: PageMove): PageAnnotations {
  const moved = (point: Point) => {
    const { x, y } = movedPoint(move.matrix, point);
    return { x: hundredths(x), y: hundredths(y) };
  };
  return {
    strokes: strokes.map((stroke) => ({
      ...stroke,
      size: stroke.size * scaleOf(move.matrix),
      points: stroke.points.map((point) => ({ ...point, ...moved(point) })),
    })),
    texts: texts.map((box) => withinPage(movedText(box, move), move)),
    highlights: highlights.map((highlight) => ({
      ...highlight,
      rects: highlight.rects.map((rect) => {
        const [one, other] = [moved(rect), moved({ x: rect.x + rect.width, y: rect.y + rect.height })];
        const x = Math.max(0, Math.min(one.x, other.x));
        const y = Math.max(0, Math.min(one.y, other.y));
        return {
          x,
          y,
          width: Math.max(THINNEST, Math.max(one.x, other.x) - x),
          height: Math.max(THINNEST, Math.max(one.y, other.y) - y),
        };
      }),
    })),
  };
}
