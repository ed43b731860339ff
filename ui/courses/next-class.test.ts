import { expect, test } from 'vitest';
import type { TimetableCourse } from '#contracts/services';
import { event } from '../../test/course-records.ts';
import { type ClassOccurrence, findCurrentAndNextClass } from './next-class.ts';

const course = (title: string, dayOfWeek: number, startsAt: string, endsAt: string): TimetableCourse => ({
  id: title,
  title,
  color: null,
  catalogCourseId: null,
  catalogSectionId: null,
  inTimetable: true,
  meetings: [{ dayOfWeek, startsAt, endsAt }],
});

const timetable = [
  course('Poetry', 2, '13:00', '14:00'),
  course('Algebra', 2, '13:00', '15:00'),
  course('Signals', 0, '08:00', '10:15'),
  course('Archived', 1, '09:00', '10:00'),
  { ...course('Removed', 1, '09:00', '10:00'), inTimetable: false },
];
const taught = ['Poetry', 'Algebra', 'Signals', 'Removed'].map((id) => ({ id, endsOn: '2026-06-15' }));

const named = (classes: ClassOccurrence[]) => classes.map(({ course, date }) => `${course.title} ${date}`);
const inSeoul = (moment: string) => new Date(`${moment}+09:00`);
const wednesday = ['Algebra 2026-04-08', 'Poetry 2026-04-08'];

test.each([
  ['on Monday in Seoul while it is Sunday in London', '2026-04-06T07:59', [], ['Signals 2026-04-06']],
  ['at the first minute of a class', '2026-04-06T08:00', ['Signals 2026-04-06'], wednesday],
  ['at its last minute', '2026-04-06T10:14', ['Signals 2026-04-06'], wednesday],
  ['at its end', '2026-04-06T10:15', [], wednesday],
  ['during two classes at once', '2026-04-08T13:30', wednesday, ['Signals 2026-04-13']],
  ['on a Sunday', '2026-04-12T23:59', [], ['Signals 2026-04-13']],
  ['on the last day of the term', '2026-06-15T07:00', [], ['Signals 2026-06-15']],
  ['after its last class', '2026-06-15T10:15', [], []],
])('the classes on now and next, %s', (_, moment, current, next) => {
  const found = findCurrentAndNextClass(timetable, taught, [], inSeoul(moment));
  expect([named(found.current), named(found.next)]).toEqual([current, next]);
});

test.each([
  ['for the day', { date: '2026-04-13' }, ['Signals 2026-04-20']],
  ['at its hour', { date: '2026-04-13', time: '08:00' }, ['Signals 2026-04-20']],
  ['at another hour of the day', { date: '2026-04-13', time: '18:00' }, ['Signals 2026-04-13']],
  ['in another course', { date: '2026-04-13', courseId: 'Poetry' }, ['Signals 2026-04-13']],
])('a class that is cancelled %s', (_, fields, next) => {
  const cancelled = event('no class', { courseId: 'Signals', kind: 'class', status: 'cancelled', ...fields });
  const found = findCurrentAndNextClass(
    timetable,
    [{ id: 'Signals', endsOn: '2026-06-15' }],
    [cancelled],
    inSeoul('2026-04-13T08:30'),
  );
  expect(named([...found.current, ...found.next])).toEqual(next);
});
