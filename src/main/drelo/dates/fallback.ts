import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { digestJson } from '../../local/digest.ts';
import type { Claim } from './claims.ts';
import { isSiteDeadline, replacedSourceId } from './deadlines.ts';
import { recoverCalendarRange } from './recover-range.ts';
import type { CalendarCache } from './schemas.ts';
import { weigh } from './weigh.ts';

const revisionOf = ({ text, dueAt, updatedAt, available }: DreloSource) =>
  digestJson([text, dueAt, updatedAt, available]);

export const sourceRevisions = (sources: DreloSource[]) =>
  Object.fromEntries(sources.map((source) => [source.id, revisionOf(source)]));

/**
 * The events to show before or without the model: what it read earlier, weighed against the site's present dates.
 * What a notice said before it was edited is in doubt.
 */
export function calendarFallback(sources: DreloSource[], cache: CalendarCache | undefined): DreloEvent[] {
  const byId = new Map(sources.map((source) => [source.id, source]));
  const claims = (cache?.events ?? []).flatMap((event): Claim[] => {
    // The site's own deadlines are read anew, but not what put one in doubt.
    if (isSiteDeadline(event) && !event.supersedesSourceId) return [];
    const source = byId.get(event.sourceId);
    const isUnchanged = source && cache?.revisions[source.id] === revisionOf(source);
    const assignment = byId.get(replacedSourceId(event) ?? '');
    const remembered = isSiteDeadline(event) ? { ...event, date: null, time: null } : event;
    return [
      {
        event: isUnchanged ? remembered : asChanged(remembered),
        at: source ? Date.parse(source.updatedAt) : 0,
        assignment: assignment?.kind === 'assignment' ? assignment : undefined,
        isNotice: source?.kind === 'announcement',
        isAgreed: true,
        keepsDate: false,
      },
    ];
  });
  return weigh(claims, sources).map((event) => recoverCalendarRange(event, byId.get(event.sourceId)));
}

const asChanged = (event: DreloEvent): DreloEvent => ({
  ...event,
  status: event.status === 'cancelled' ? 'cancelled' : 'review',
  detail: '',
  doubt: 'edited',
});
