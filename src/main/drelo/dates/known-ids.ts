import type { DreloEvent } from '#contracts/drelo';
import { normalized } from '#shared/plain-words';
import { eventId } from './claims.ts';
import { isSiteDeadline } from './deadlines.ts';

const ENOUGH = 4;

/** How much two readings of an event have in common. Its date, its title or its notice may have changed. */
function likenessOf(one: DreloEvent, other: DreloEvent): number {
  const sameId = one.id === other.id ? 4 : 0;
  if (one.kind !== other.kind) return sameId;
  const sameDay = one.date && one.date === other.date ? 2 : 0;
  const sameSource = one.sourceId === other.sourceId ? 2 : 0;
  return sameId + sameDay + sameSource + (one.title === other.title ? 2 : 0);
}

const comparable = (events: readonly DreloEvent[]) =>
  events
    .filter((event) => !isSiteDeadline(event))
    .map((event) => ({ ...event, title: normalized(event.title) }));

/**
 * "Done" marks and calendar entries hang on an event's id, which comes from what the model calls it. It may call the
 * event otherwise the next time, so each keeps the id that it had before.
 */
export function withKnownIds(events: DreloEvent[], earlier: readonly DreloEvent[]): DreloEvent[] {
  const before = comparable(earlier);
  const pairs = comparable(events).flatMap((event) =>
    before.flatMap((old) => {
      const likeness = likenessOf(event, old);
      return likeness >= ENOUGH ? { id: event.id, oldId: old.id, likeness } : [];
    }),
  );
  const oldIds = new Map<string, string>();
  const taken = new Set<string>();
  for (const { id, oldId } of pairs.sort((one, other) => other.likeness - one.likeness)) {
    if (oldIds.has(id) || taken.has(oldId)) continue;
    oldIds.set(id, oldId);
    taken.add(oldId);
  }
  return events.map((event) => {
    const id = oldIds.get(event.id) ?? (taken.has(event.id) ? eventId(event.courseId, event.id) : event.id);
    return id === event.id ? event : { ...event, id };
  });
}
