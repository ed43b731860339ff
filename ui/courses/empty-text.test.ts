import { expect, test } from 'vitest';
import type { DreloCourse } from '#contracts/drelo';
import type { CourseArea } from '#contracts/failures/drelo';
import { isAwaited } from './empty-text.ts';

const course = { id: '', remoteId: 1, title: '', term: '', selected: true, lastSyncedAt: null, error: null };
const lastSyncedAt = '2026-03-02T00:00:00Z';
const failedIn = (area: CourseArea) => ({ error: 'Cut off.', parts: [{ area, error: 'Cut off.' }] });

test.each<[string, Partial<DreloCourse>, boolean]>([
  ['was never read', {}, true],
  ['was read but for its assignments', failedIn('assignment'), true],
  ['was read but for a file', failedIn('file'), false],
  ['was read', { lastSyncedAt }, false],
  ['was read, and fails now', { lastSyncedAt, ...failedIn('assignment') }, false],
  ['is new on the site', { selected: false, isNew: true }, true],
  ['was never ticked', { selected: false }, false],
  ['has left the site', { selected: false, isNew: true, failure: { code: 'courseNotEnrolled' } }, false],
])('whether a course that %s may still get its first deadlines', (_, fields, mayCome) => {
  expect(isAwaited({ ...course, ...fields }, 'assignment')).toBe(mayCome);
});
