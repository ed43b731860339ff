import { expect, test } from 'vitest';
import { readableCourseColor } from './colors.ts';
import { findMeetingConflicts } from './meetings.ts';
import { kstNow } from './seoul.ts';
import { currentSemesterForDate, termKey } from './terms.ts';

test.each([
  ['2026-02-28T14:59Z', '2026-winter'],
  ['2026-02-28T15:00Z', '2026-spring'],
  ['2026-06-30T15:00Z', '2026-summer'],
  ['2027-08-31T15:00Z', '2027-fall'],
])('at %s the months in Korea are those of %s', (now, term) => {
  expect(termKey(currentSemesterForDate(kstNow(now)))).toBe(term);
});

test('classes conflict when they share time on one day, not when one follows the other', () => {
  const meetings = [
    { dayOfWeek: 0, startsAt: '09:00', endsAt: '10:15' },
    { dayOfWeek: 0, startsAt: '10:15', endsAt: '11:00' },
    { dayOfWeek: 1, startsAt: '09:00', endsAt: '11:00' },
    { dayOfWeek: 0, startsAt: '10:00', endsAt: '10:30' },
  ];
  expect(findMeetingConflicts(meetings)).toEqual([
    [0, 3],
    [1, 3],
  ]);
});

test.each([
  ['#FFF', '#717171'],
  ['#00F', '#0000ff'],
  ['dc2626', '#2563eb'],
])('the course colour %s reads as %s', (color, readable) => {
  expect(readableCourseColor(color)).toBe(readable);
});
