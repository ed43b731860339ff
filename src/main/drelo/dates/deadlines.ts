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
 * The events to be reminded of and to write into a calendar: not what is for review, but a doubt takes no deadline of
 * the site from the student. Until one of its dates is settled, each may hold.
 */
export function standingEvents(
  events: readonly DreloEvent[],
  sourceOf: (id: string) => DreloSource | undefined,
): DreloEvent[] {
  const keyed = events.map((event) => ({ event, key: deadlineKey(event, sourceOf) }));
  const isSettled = ({ event }: { event: DreloEvent }) => event.status !== 'review';
  const settled = new Set(keyed.filter(isSettled).map(({ key }) => key));
  const mayHold = (key: string) => key.startsWith('due:') && !settled.has(key);
  return keyed.filter((each) => isSettled(each) || mayHold(each.key)).map(({ event }) => event);
}
