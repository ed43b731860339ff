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

test.each([
  ['0:30', '2:00', '00:30–02:00'],
  ['7 PM', '8', '19:00–20:00'],
  ['오후 8시', '10:15', '20:00–22:15'],
  ['11', '12:15', '11:00–12:15'],
  ['10:30', '1', '10:30–13:00'],
  ['1', '2:15', '13:00–14:15'],
  ['9', '8:30', '09:00–08:30'], // refused, as what was meant can't be known
])('a class from %s to %s is at %s', (from, to, time) => {
  const start = readTime(from);
  expect(`${start}–${readTime(to, start)}`).toBe(time);
});
