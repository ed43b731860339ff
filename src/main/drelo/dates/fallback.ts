import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { digestJson } from '../../local/digest.ts';
import { assignmentEvents, replacedSourceId } from './deadlines.ts';
import { recoverCalendarRange } from './recover-range.ts';
import type { CalendarCache } from './schemas.ts';
import { isOutdated } from './verify.ts';

const DEADLINE_IN_DOUBT =
  'A previous announcement changed this deadline. The latest sources need verification.';
const SOURCE_CHANGED = 'The source changed. This schedule needs verification.';

const revisionOf = ({ text, dueAt, updatedAt, available }: DreloSource) =>
  digestJson([text, dueAt, updatedAt, available]);

export const sourceRevisions = (sources: DreloSource[]) =>
  Object.fromEntries(sources.map((source) => [source.id, revisionOf(source)]));

function asUnconfirmed({ endTime: _, ...event }: DreloEvent, detail: string): DreloEvent {
  return {
    ...event,
    date: null,
    time: null,
    status: event.status === 'cancelled' ? 'cancelled' : 'review',
    detail,
  };
}

/** The events to show before or without the model: what it read earlier holds while its sources are unchanged. */
export function calendarFallback(sources: DreloSource[], cache: CalendarCache | undefined): DreloEvent[] {
  const byId = new Map(sources.map((source) => [source.id, source]));
  const earlier = cache?.events.filter(({ id }) => !id.startsWith('due:')) ?? [];
  const named = new Set(earlier.flatMap((event) => [event.sourceId, event.supersedesSourceId]));
  const unchanged = new Set(
    sources
      .filter((source) => named.has(source.id) && cache?.revisions[source.id] === revisionOf(source))
      .map(({ id }) => id),
  );
  const isStillValid = ({ sourceId, supersedesSourceId }: DreloEvent) =>
    unchanged.has(sourceId) && (!supersedesSourceId || unchanged.has(supersedesSourceId));

  const deadlines = assignmentEvents(sources).flatMap((deadline) => {
    const override = earlier.find(
      (event) => replacedSourceId(event) === deadline.sourceId && !isOutdated(event, deadline),
    );
    if (!override) return deadline;
    return isStillValid(override) ? [] : asUnconfirmed(deadline, DEADLINE_IN_DOUBT);
  });
  const announced = earlier.map((event) =>
    isStillValid(event)
      ? recoverCalendarRange(event, byId.get(event.sourceId))
      : asUnconfirmed(event, SOURCE_CHANGED),
  );
  return [...deadlines, ...announced];
}
