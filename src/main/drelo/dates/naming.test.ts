/*
 * Checks which assignments a notice is taken to name, in English and Korean, with abbreviations,
 * lists and ranges of numbers. The first table is about `namesAnyOf` for one assignment, the
 * second about `isNamed` for two that differ only in number.
 */
import { expect, test } from 'vitest';
import { isNamed, namesAnyOf } from './naming.ts';

/** An assignment, what names it in a notice, and what doesn't. */
test.each([
  [
    'Problem set 6: Filters',
    ['Problem set 6 may come later', 'Problem sets 5 and 6', 'PS6', 'PS5/6: news'],
    ['Problem set 16', 'The problem is the new set of chairs'],
  ],
  ['HW 1', ['Homework 1', 'HW#01'], ['Homework 12', 'Homework is fun']],
  [
    '과제 4: 최단 경로',
    ['과제 4는 미룹니다', '과제3, 4', '과제 3~5'],
    ['과제 3, 4월 20일', '최단 경로를 배웁니다'],
  ],
  ['[CS330] 과제 11', ['과제 11'], ['CS330 휴강', 'CS330 과제 12']],
  ['3주차 과제', ['3주차 과제는'], ['5주차 강의 자료', '주차장 공사']],
  ['Lab 3 report', ['The Lab 3 report'], ['The syllabus is available']],
  ['EE301 Essay', ['The essay may come later'], ['EE301 moves to room 5']],
  ['Reading', ['The reading is due later'], ['Reading 10 is graded']],
])('notices name %s', (title, named, others) => {
  // "Reading 10" is there as a rival: a notice about it must not count for the plain "Reading".
  const assignment = { title };
  const assignments = [assignment, { title: 'Reading 10' }];
  // `filter` keeps the order, so one comparison finds both a missed name and a false one.
  const found = [...named, ...others].filter((notice) => namesAnyOf([assignment], notice, assignments));
  expect(found).toEqual(named);
});

/** Here a name too many moves a deadline, and one too few leaves an old one in the calendar. */
test.each([
  ['The HW is now due on Friday', ['HW 3', 'HW 5']],
  ['HW 3, 5 points off for late work', ['HW 3']],
  ['HW 3 - 5 pm instead of noon', ['HW 3']],
  ['HW 3: new date', ['HW 3']],
])('a date from "%s" can be that of %s', (notice, named) => {
  // HW 5 exists so that a misread "5 points" or "5 pm" shows up as a second match.
  const assignments = [{ title: 'HW 3' }, { title: 'HW 5' }];
  const found = assignments.filter((assignment) => isNamed(assignment, '', notice, assignments));
  expect(found.map(({ title }) => title)).toEqual(named);
});
