import type { DocumentAnnotations, PageAnnotations } from '#core/schemas/annotations';
import { hasMarks, joinMarks, missingMarks } from '#shared/marks';
import { boundsOf, clamp, cornersOf, type Rect, type Size } from './geometry.ts';
import { highlight } from './highlight/index.ts';
import { ink } from './ink/index.ts';
import { changedPages, marksOn } from './page.ts';
import { textBox } from './text/index.ts';

type Difference = (before: PageAnnotations, after: PageAnnotations) => PageAnnotations;

const comeOrGone: Difference = (before, after) =>
  joinMarks(missingMarks(before, after), missingMarks(after, before));

/** A mark stays the same object until it changes. To compare thousands of strokes by their points would take long. */
const changed: Difference = (before, after) => {
  const unchanged = new Set<unknown>([...before.strokes, ...before.texts, ...before.highlights]);
  const isChanged = (mark: unknown) => !unchanged.has(mark);
  return {
    strokes: after.strokes.filter(isChanged),
    texts: after.texts.filter(isChanged),
    highlights: after.highlights.filter(isChanged),
  };
};

/** The part of the page that the marks take, in shares of its size. */
function partWith({ highlights, strokes, texts }: PageAnnotations, page: Size): Rect {
  const bounds = [
    ...highlights.map((mark) => highlight.bounds(mark, page)),
    ...strokes.map((mark) => ink.bounds(mark, page)),
    ...texts.map((mark) => textBox.bounds(mark, page)),
  ];
  const shares = bounds
    .flatMap(cornersOf)
    .map(({ x, y }) => ({ x: clamp(x / page.width, 0, 1), y: clamp(y / page.height, 0, 1) }));
  return boundsOf(shares);
}

/**
 * Where an undo or redo has changed the document. A new colour has no step of its own and goes with the writing before
 * it, maybe on another page: what has come or gone counts first.
 */
export function changedPlace(
  before: DocumentAnnotations,
  after: DocumentAnnotations,
  sizeOf: (page: number) => Size,
): { page: number; part: Rect } | undefined {
  const pages = changedPages(before, after);
  for (const difference of [comeOrGone, changed]) {
    for (const page of pages) {
      const marks = difference(marksOn(before, page), marksOn(after, page));
      if (hasMarks(marks)) return { page, part: partWith(marks, sizeOf(page)) };
    }
  }
  return undefined;
}
