import { expect, test } from 'vitest';
import { courseTitle, ScrapedCourseSchema } from './courses.ts';
import { MeetingSchema, normaliseTime, parseKoreanClockMeetings } from './meetings.ts';

test.each([
  ['09:00', '10:15', undefined],
  ['09:00', '09:00', 'endsAt must be after startsAt'],
  ['23:00', '00:30', 'endsAt must be after startsAt'],
  ['9:30', '10:15', 'expected 24h HH:MM time'],
])('a meeting from %s to %s', (startsAt, endsAt, fault) => {
  expect(MeetingSchema.safeParse({ dayOfWeek: 0, startsAt, endsAt }).error?.issues[0]?.message).toBe(fault);
});

test.each([
  ['월(09:30~10:45) 수(9:30-10:45)', ['0 09:30 10:45', '2 09:30 10:45']],
  ['일 ( 13:00 – 14:00 ), 일13:00~14:00', ['6 13:00 14:00', '6 13:00 14:00']],
  ['월 25:00~26:00 화 14:00~13:00 금 8:00~9:00', ['4 08:00 09:00']],
  [undefined, []],
])('the class times in %j', (text, expected) => {
  expect(parseKoreanClockMeetings(text).map((meeting) => Object.values(meeting).join(' '))).toEqual(expected);
});

test('only a time of day is normalised', () => {
  expect(['9:05', '24:00', '9:60', '9', ':30', '9.5:00'].map(normaliseTime)).toEqual([
    '09:05',
    null,
    null,
    null,
    null,
    null,
  ]);
});

test('a course needs a title in one language, which stands in for the other', () => {
  expect(ScrapedCourseSchema.safeParse({ courseCode: 'CS1', titleEn: '', titleKo: null }).success).toBe(
    false,
  );
  expect(
    courseTitle(ScrapedCourseSchema.parse({ courseCode: 'CS1', titleEn: ' ', titleKo: '자료구조 ' }), 'en'),
  ).toBe('자료구조');
  expect(courseTitle({ titleEn: 'Poetry', titleKo: '현대시' })).toBe('현대시');
});
