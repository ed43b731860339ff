// Another program's version has the marks that it had seen as part of its pages. What of them stays the student's?
import { inkStampId } from '#contracts/pdf';
import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations } from '#core/schemas/annotations';
import { joinMarks, newMarks } from '#shared/marks';

/** The ids of the stamps that show these marks. */
export const stampIdsOf = (page: number, { strokes, texts, highlights }: PageAnnotations): string[] => [
  ...(strokes.length + highlights.length ? [inkStampId(page)] : []),
  ...texts.map(({ id }) => id),
];

function shownBy(id: string, page: number, { strokes, texts, highlights }: PageAnnotations): PageAnnotations {
  if (id === inkStampId(page)) return { strokes, highlights, texts: [] };
  return { ...EMPTY_PAGE_ANNOTATIONS, texts: texts.filter((box) => box.id === id) };
}

/** Whether a stamp no longer shows what the student has there. */
export const isOutdated = (id: string, page: number, stamped: PageAnnotations, marks: PageAnnotations) =>
  JSON.stringify(shownBy(id, page, stamped)) !== JSON.stringify(shownBy(id, page, marks));

/** All but those that are still on the page as they were stamped. `editable` are the stamps that were taken out. */
export function marksToKeep(
  page: number,
  marks: PageAnnotations,
  stamped: PageAnnotations,
  editable: Set<string>,
): PageAnnotations {
  const left = stampIdsOf(page, stamped).filter((id) => !editable.has(id));
  return newMarks(
    marks,
    left.map((id) => shownBy(id, page, stamped)).reduce(joinMarks, EMPTY_PAGE_ANNOTATIONS),
  );
}
