import type { PdfHighlight, PdfHighlightRect } from '#core/schemas/annotations';
import { singleSpaced } from '#shared/plain-words';
import type { PageTextLayer, Point, ViewportRect } from '../engine/index.ts';
import type { TextRange } from './caret.ts';
import { flowOf, hitArea, runsVertically } from './characters.ts';

const HIGHLIGHT_COLOR = '#fde047';
/** In page units: how far a click or a second selection may lie from a highlight and still mean it. */
const TOLERANCE = 3;
/** In line heights: a wider gap lies between columns or table cells, and stays unmarked. */
const WIDEST_WORD_GAP = 1.5;

function continuesLine(line: ViewportRect, next: ViewportRect, vertical: boolean): boolean {
  // An overlap below 0 is a gap.
  const overlapX = Math.min(line.right, next.right) - Math.max(line.left, next.left);
  const overlapY = Math.min(line.bottom, next.bottom) - Math.max(line.top, next.top);
  const height = (rect: ViewportRect) => (vertical ? rect.right - rect.left : rect.bottom - rect.top);
  const [along, across] = vertical ? [overlapY, overlapX] : [overlapX, overlapY];
  const heights = [height(line), height(next)];
  return across >= Math.min(...heights) / 2 && -along <= Math.max(...heights) * WIDEST_WORD_GAP;
}

/** One rectangle for each line of the range, the first at its start. */
export function rangeRects({ characters }: PageTextLayer, { start, end }: TextRange): PdfHighlightRect[] {
  const lines: ViewportRect[] = [];
  for (const character of characters) {
    const area = character.endOffset > start && character.offset < end && character.box && hitArea(character);
    if (!area) continue;
    const line = lines.at(-1);
    if (line && continuesLine(line, area, runsVertically(flowOf(character)))) {
      line.left = Math.min(line.left, area.left);
      line.right = Math.max(line.right, area.right);
      line.top = Math.min(line.top, area.top);
      line.bottom = Math.max(line.bottom, area.bottom);
    } else {
      lines.push({ ...area });
    }
  }
  return lines.map(({ left, right, top, bottom }) => ({
    x: left,
    y: top,
    width: right - left,
    height: bottom - top,
  }));
}

/** Null where there is nothing to see in the range. */
export function highlightOf(layer: PageTextLayer, range: TextRange): PdfHighlight | null {
  const text = singleSpaced(layer.text.slice(range.start, range.end));
  const rects = rangeRects(layer, range);
  if (!text || rects.length === 0) return null;
  return { id: crypto.randomUUID(), text, color: HIGHLIGHT_COLOR, rects, createdAt: Date.now() };
}

const withoutBlanks = (text: string) => text.replace(/\s/g, '');

/** The stored highlight of the same words at the same place. An earlier version may have seen other blanks in them. */
export function findHighlightByText(
  highlights: readonly PdfHighlight[],
  { text, rects: [start] }: PdfHighlight,
) {
  return highlights.find(({ text: stored, rects: [first] }) => {
    if (!start || !first || withoutBlanks(stored) !== withoutBlanks(text)) return false;
    return Math.abs(first.x - start.x) < TOLERANCE && Math.abs(first.y - start.y) < TOLERANCE;
  });
}

export function findHighlightAt(highlights: readonly PdfHighlight[], point: Point) {
  const near = (value: number, start: number, length: number) =>
    value >= start - TOLERANCE && value <= start + length + TOLERANCE;
  return highlights.find(({ rects }) =>
    rects.some(({ x, y, width, height }) => near(point.x, x, width) && near(point.y, y, height)),
  );
}
