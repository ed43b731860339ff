import { expect, test } from 'vitest';
import { readTime } from './read-time.ts';

test.each([
  ['09:00', '9', '09', '900', '9:00', '09.00', '9시', '오전 9시', '9 am'],
  [
    '14:30',
    '1430',
    '14:30',
    '2:30 PM',
    '2.30pm',
    '2:30 p.m.',
    '오후 2:30',
    '오후 14:30',
    '14시 30분',
    '2시 반',
    '2:30',
  ],
  ['12:15', '12:15', '12:15 pm', '오후 12시 15분'],
  ['00:15', '0:15', '12:15 am', '오전 12:15'],
  ['02:30', '02:30', '2:30 am'],
  ['no time', '24:00', '9:60', 'noon', '9:0', '9:30:00', 'pm'],
])('a class at %s', (time, ...ways) => {
  expect(ways.map((words) => [words, readTime(words) ?? 'no time'])).toEqual(
    ways.map((words) => [words, time]),
  );
});
