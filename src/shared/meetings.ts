import { type Meeting, toMinutes } from '#core/schemas/meetings';
import type { Days } from './terms.ts';

export function sortMeetings<Item extends Meeting>(meetings: readonly Item[]): Item[] {
  return meetings.toSorted((a, b) => a.dayOfWeek - b.dayOfWeek || a.startsAt.localeCompare(b.startsAt));
}

/** With the first and the last day on which it takes place, if they are known. */
type DatedMeeting = Meeting & Partial<Days>;

const shareWeeks = (a: DatedMeeting, b: DatedMeeting) =>
  !(a.endsOn && b.startsOn && a.endsOn < b.startsOn) && !(b.endsOn && a.startsOn && b.endsOn < a.startsOn);

export const meetingsOverlap = (a: DatedMeeting, b: DatedMeeting) =>
  shareWeeks(a, b) &&
  a.dayOfWeek === b.dayOfWeek &&
  toMinutes(a.startsAt) < toMinutes(b.endsAt) &&
  toMinutes(b.startsAt) < toMinutes(a.endsAt);

/** The positions of every two meetings that overlap, the earlier position first. */
export function findMeetingConflicts(meetings: readonly DatedMeeting[]): [number, number][] {
  return meetings.flatMap((a, first) =>
    meetings.flatMap((b, second): [number, number][] =>
      first < second && meetingsOverlap(a, b) ? [[first, second]] : [],
    ),
  );
}

export const sameHours = (a: Meeting, b: Meeting) =>
  a.dayOfWeek === b.dayOfWeek && a.startsAt === b.startsAt && a.endsAt === b.endsAt;
