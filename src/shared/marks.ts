// A page's marks, put together and taken apart: by the page while the student writes, by the host in a new version.
import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations } from '#core/schemas/annotations';

/** Two sets of marks on one page, the second on top. */
export const joinMarks = (below: PageAnnotations, above: PageAnnotations): PageAnnotations =>
  above === EMPTY_PAGE_ANNOTATIONS
    ? below
    : {
        strokes: [...below.strokes, ...above.strokes],
        texts: [...below.texts, ...above.texts],
        highlights: [...below.highlights, ...above.highlights],
      };

function without<Mark>(marks: Mark[], others: Mark[]): Mark[] {
  if (others.length === 0) return marks;
  const known = new Set(others.map((mark) => JSON.stringify(mark)));
  return marks.filter((mark) => !known.has(JSON.stringify(mark)));
}

/** The marks that aren't among the others, or not in the same form. */
export const newMarks = (marks: PageAnnotations, others: PageAnnotations): PageAnnotations => ({
  strokes: without(marks.strokes, others.strokes),
  texts: without(marks.texts, others.texts),
  highlights: without(marks.highlights, others.highlights),
});

/** The marks that the others lack, in whatever form. */
export function missingMarks(marks: PageAnnotations, others: PageAnnotations): PageAnnotations {
  const ids = new Set([...others.strokes, ...others.texts, ...others.highlights].map(({ id }) => id));
  const isMissing = ({ id }: { id: string }) => !ids.has(id);
  return {
    strokes: marks.strokes.filter(isMissing),
    texts: marks.texts.filter(isMissing),
    highlights: marks.highlights.filter(isMissing),
  };
}

export const hasMarks = ({ strokes, texts, highlights }: PageAnnotations): boolean =>
  strokes.length + texts.length + highlights.length > 0;
