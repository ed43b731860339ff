import { expect, test } from 'vitest';
import { layOutWeek } from './layout.ts';

const course = (title: string, dayOfWeek: number, startsAt: string, endsAt: string) => ({
  id: title,
  title,
  color: null,
  catalogCourseId: null,
  catalogSectionId: null,
  inTimetable: true,
  meetings: [{ dayOfWeek, startsAt, endsAt }],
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
