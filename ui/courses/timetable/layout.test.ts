import { expect, test } from 'vitest';
import { layOutWeek } from './layout.ts';

const course = (title: string, dayOfWeek: number, startsAt: string, endsAt: string, weeks = {}) => ({
  id: title,
  title,
  color: null,
  catalogCourseId: null,
  catalogSectionId: null,
  inTimetable: true,
  meetings: [{ dayOfWeek, startsAt, endsAt, ...weeks }],
});

test('the week grows for an early Saturday, and classes that overlap both stay in sight', () => {
  const { hours, days } = layOutWeek([
    course('Swimming', 5, '08:30', '09:45'),
    course('Inside', 0, '11:00', '11:15'),
    course('Long', 0, '10:00', '11:15'),
    course('Right after', 0, '11:15', '15:00'),
  ]);
  expect(days.map(({ label }) => label).join(' ')).toBe('Mon Tue Wed Thu Fri Sat');
  expect([hours[0], hours.at(-1)]).toEqual([
    { hour: 8, top: 0 },
    { hour: 22, top: 100 },
  ]);
  expect(days[0]?.blocks).toMatchObject([
    { course: { title: 'Long' }, left: 0, hasConflict: true },
    { course: { title: 'Inside' }, left: 40, hasConflict: true },
    { left: 0, hasConflict: false, top: expect.closeTo(23.2, 1), height: expect.closeTo(26.8, 1) },
  ]);
});

test("this week's class lies in front of those of later weeks, and leaves all their names in sight", () => {
  const thisWeek = { startsOn: '2026-09-01', endsOn: '2026-10-16' };
  const later = { startsOn: '2026-10-19', endsOn: '2026-12-04' };
  const last = { startsOn: '2026-12-07', endsOn: '2026-12-18' };
  const { days } = layOutWeek([
    course('Now', 0, '10:00', '11:15', thisWeek),
    course('Later', 0, '10:00', '11:15', later),
    course('Last', 0, '10:00', '11:15', last),
    course('Short', 1, '11:00', '12:00', thisWeek),
    course('Long', 1, '10:00', '13:00', later),
  ]);
  const places = days.map(({ blocks }) => blocks.map(({ course: { title }, left }) => `${title} ${left}`));
  expect(places.slice(0, 2)).toEqual([
    ['Last 0', 'Later 40', 'Now 64'],
    ['Long 0', 'Short 0'],
  ]);
  expect(days.flatMap(({ blocks }) => blocks).some(({ hasConflict }) => hasConflict)).toBe(false);
});
