import type { DreloEvent } from '#contracts/drelo';
import { normaliseTime } from '#core/schemas/meetings';
import { seoulInstant } from '#shared/seoul';
import { deadlineKey, standingEvents, validDate } from '../drelo/index.ts';
import { digest } from '../local/digest.ts';
import type { Schedule } from './schedule.ts';

const DEFAULT_START = '09:00';
const DEFAULT_LENGTH_MS = 5 * 60_000;

/** The calendar's own id of an entry, and where to look for it should that id change. */
export interface CalendarLink {
  id: string;
  date: string;
}

/** One entry as it should stand. Without a date, it should be gone. */
export interface CalendarSyncItem {
  key: string;
  date: string | null;
  timestamp: number | null;
  endTimestamp?: number;
  previous: CalendarLink[];
  title: string;
}

const isClock = (time: string) => normaliseTime(time) === time;

function hoursOf(date: string, { time, endTime }: DreloEvent) {
  const timestamp = seoulInstant(date, time ?? DEFAULT_START);
  const hasEnd = time && endTime && isClock(endTime) && endTime > time;
  // A deadline at 23:59 must not spill into the next day.
  const lastSecond = seoulInstant(date, '23:59') + 59_000;
  const endTimestamp = hasEnd
    ? seoulInstant(date, endTime)
    : Math.min(timestamp + DEFAULT_LENGTH_MS, lastSecond);
  return { timestamp, endTimestamp };
}

/** An event that gives no item keeps whatever entry it has. */
export function planCalendarSync(
  { events, courses, sourceOf }: Schedule,
  links: Record<string, CalendarLink>,
): CalendarSyncItem[] {
  const items = new Map<string, CalendarSyncItem>();
  for (const event of standingEvents(events, sourceOf)) {
    const { date, time, status } = event;
    const course = courses.find(({ id }) => id === event.courseId);
    if (!course?.selected) continue;
    const key = digest(deadlineKey(event, sourceOf));
    // Of the dates that a deadline in doubt may have, the earliest.
    const other = items.get(key)?.date;
    if (status === 'review' && date && other && other <= date) continue;
    const previous = links[key] ? [links[key]] : [];
    if (status === 'cancelled') {
      if (previous.length > 0) items.set(key, { key, date: null, timestamp: null, title: '', previous });
    } else if (date && validDate(date) && (!time || isClock(time))) {
      const title = `${event.title} · ${course.title}${time ? '' : ' · Time TBD'}`;
      items.set(key, { key, date, ...hoursOf(date, event), previous, title });
    }
  }
  return [...items.values()];
}
