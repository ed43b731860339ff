// Which of a page's marks a stamp shows.
import { isInkStamp } from '#contracts/pdf';
import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations } from '#core/schemas/annotations';

export function shownBy(stamp: string, { strokes, texts, highlights }: PageAnnotations): PageAnnotations {
  if (isInkStamp(stamp)) return { strokes, highlights, texts: [] };
  return { ...EMPTY_PAGE_ANNOTATIONS, texts: texts.filter(({ id }) => id === stamp) };
}

/** Whether a stamp no longer shows what the student has there. */
export const isOutdated = (stamp: string, stamped: PageAnnotations, marks: PageAnnotations): boolean =>
  JSON.stringify(shownBy(stamp, stamped)) !== JSON.stringify(shownBy(stamp, marks));
