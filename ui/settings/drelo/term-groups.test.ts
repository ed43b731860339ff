import { expect, test } from 'vitest';
import { groupCoursesByTerm, offeredCourses } from './term-groups.ts';

const courseOf = (term: string, remoteId: number) => ({
  id: term,
  remoteId,
  title: 'Poetry',
  term,
  selected: false,
  lastSyncedAt: null,
  error: null,
});

test('the current term comes first, then the others from the latest back', () => {
  const expected = [
    '2026년 1 학기',
    '2026 Fall',
    '2026',
    '2025 winter',
    '2025 Fall',
    '2025 2학기',
    '2024-25 Spring',
    '2024 winter',
    'Special',
    '',
  ];
  const courses = expected.toSorted().map(courseOf);
  const groups = groupCoursesByTerm(courses, '2026-03-01');
  expect(groups.map(({ term }) => term)).toEqual(expected);
  expect(groups.filter(({ current }) => current)).toEqual([groups[0]]);
});

test.each([
  ['2026-10-10', ['2026 Fall', '2026 Spring', 'Library training'], ['2026 Fall']],
  ['2027-01-10', ['2026 Fall', '2026 Spring', 'Library training'], ['2026 Fall']],
  ['2027-01-10', ['2027 Winter', '2026 Fall'], ['2027 Winter']],
  ['2027-02-25', ['2027 Spring', '2026 Fall'], ['2027 Spring']],
  ['2027-07-10', ['2027년 1학기', '2026년 2학기'], ['2027년 1학기']],
  ['2027-01-10', ['2024 Spring', 'Default Term'], ['Default Term']],
  ['2026-10-10', ['2026 Spring', 'Default Term'], ['Default Term']],
  ['2027-01-10', ['2024 Spring', '2023 Fall'], ['2024 Spring']],
])('on %s, a new student of %j is offered %j', (day, terms, offered) => {
  expect(offeredCourses(terms.map(courseOf), day).map(({ term }) => term)).toEqual(offered);
});
