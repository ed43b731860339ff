import type { DreloEvent, DreloSource } from '#contracts/drelo';
import type { LibraryDocumentView } from '#contracts/office';
import { seoulDate } from '#shared/seoul';

export interface DashboardItems {
  /** The earliest first. */
  upcoming: DreloEvent[];
  review: DreloEvent[];
  /** The newest first. */
  announcements: DreloSource[];
  documents: LibraryDocumentView[];
}

const compareTexts = (one: string, other: string) => Number(one > other) - Number(one < other);

const momentOf = ({ date, time }: DreloEvent) => `${date ?? '9999'} ${time ?? ''}`;

/** Events without a date come last, and those without a time first in their day. */
export const earliestFirst = (one: DreloEvent, other: DreloEvent) =>
  compareTexts(momentOf(one), momentOf(other));

export const newestFirst = (one: DreloSource, other: DreloSource) =>
  compareTexts(other.updatedAt, one.updatedAt);

const isOpenDeadline = ({ completedAt, status, kind }: DreloEvent) =>
  !completedAt && status !== 'cancelled' && kind !== 'class';

export function selectDashboardItems(
  events: readonly DreloEvent[],
  sources: readonly DreloSource[],
  documents: readonly LibraryDocumentView[],
  allowedCourseIds: readonly string[],
  now: Date,
): DashboardItems {
  const today = seoulDate(now);
  const isAllowed = ({ courseId }: { courseId: string | null }) =>
    courseId !== null && allowedCourseIds.includes(courseId);
  const open = events.filter((event) => isAllowed(event) && isOpenDeadline(event)).sort(earliestFirst);
  return {
    upcoming: open.filter(({ date }) => date && date >= today),
    review: open.filter(({ status }) => status === 'review'),
    announcements: sources
      .filter((source) => isAllowed(source) && source.kind === 'announcement' && source.available)
      .sort(newestFirst),
    documents: documents.filter(isAllowed),
  };
}
