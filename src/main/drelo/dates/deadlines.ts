import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { seoulDate, seoulTime } from '#shared/seoul';
import { isoTime } from '../source.ts';

/** The deadlines that the site itself states. */
export function assignmentEvents(sources: DreloSource[]): DreloEvent[] {
  return sources.flatMap(({ id, courseId, kind, title, available, dueAt }) => {
    const due = isoTime(dueAt);
    if (kind !== 'assignment' || !available || !due) return [];
    return {
      id: `due:${id}`,
      courseId,
      sourceId: id,
      title,
      date: seoulDate(due),
      time: seoulTime(due),
      kind: 'assignment',
      status: 'confirmed',
      evidence: `Drelo due_at: ${dueAt}`,
      detail: 'Assignment deadline from Drelo · Asia/Seoul',
    };
  });
}

/** One that the site states, also while an announcement puts it in doubt. */
export const isSiteDeadline = ({ id }: DreloEvent) => id.startsWith('due:');

/** The source whose deadline an announcement has moved or cancelled. */
export const replacedSourceId = ({ kind, supersedesSourceId }: DreloEvent) =>
  kind === 'assignment' ? supersedesSourceId : null;

/** A deadline stays the same one when an announcement moves it: for its mark, calendar entry and notices. */
export function deadlineKey(event: DreloEvent, sourceOf: (id: string) => DreloSource | undefined): string {
  const replaced = sourceOf(replacedSourceId(event) ?? '');
  return replaced?.kind === 'assignment' ? `due:${replaced.id}` : event.id;
}

/**
 * The events to be reminded of and to write into a calendar. What is for review is left out, but a doubt takes no
 * deadline of the site from the student: until another date is settled, its own stays, or else the earliest named.
 */
export function standingEvents(
  events: readonly DreloEvent[],
  sourceOf: (id: string) => DreloSource | undefined,
): DreloEvent[] {
  const isStanding = ({ status }: DreloEvent) => status !== 'review';
  const deadlines = new Map<string, DreloEvent[]>();
  for (const event of events) {
    const key = deadlineKey(event, sourceOf);
    if (event.date && key.startsWith('due:')) deadlines.set(key, [...(deadlines.get(key) ?? []), event]);
  }
  const inDoubt = [...deadlines.values()].flatMap((dates) => {
    if (dates.some(isStanding)) return [];
    const [earliest] = dates.toSorted((one, other) => ((one.date ?? '') < (other.date ?? '') ? -1 : 1));
    return dates.find(isSiteDeadline) ?? earliest ?? [];
  });
  return events.filter((event) => isStanding(event) || inDoubt.includes(event));
}
