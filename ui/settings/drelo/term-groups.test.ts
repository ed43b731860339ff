import { expect, test } from 'vitest';
import { groupCoursesByTerm } from './term-groups.ts';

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
  const courses = expected.toSorted().map((term, remoteId) => ({
    id: term,
    remoteId,
    title: 'Poetry',
    term,
    selected: false,
    lastSyncedAt: null,
    error: null,
  }));
  const groups = groupCoursesByTerm(courses, new Date('2026-02-28T15:00:00Z')); // 1 March in Seoul
  expect(groups.map(({ term }) => term)).toEqual(expected);
  expect(groups.filter(({ current }) => current)).toEqual([groups[0]]);
});
