import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { readClaims } from './claims.ts';
import { recoverCalendarRange } from './recover-range.ts';
import type { CalendarAnswer } from './schemas.ts';
import { weigh } from './weigh.ts';

/** The site's deadlines, then those of the model's candidates that their quotes bear out. */
export function verifyEvents({ events }: CalendarAnswer, sources: DreloSource[]): DreloEvent[] {
  const byId = new Map(sources.map((source) => [source.id, source]));
  return weigh(readClaims(events, sources), sources).map((event) =>
    recoverCalendarRange(event, byId.get(event.sourceId)),
  );
}
