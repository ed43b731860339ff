import { expect, test } from 'vitest';
import { describeSyncStatus } from './sync-status.ts';

const course = { id: 'poetry', selected: true, lastSyncedAt: '2026-03-02T00:00:00Z', error: null };
const unticked = { ...course, selected: false };
const failedFile = { courseId: 'poetry', available: true, error: 'Too large.', versions: [] };
const closed = { code: 'materialClosed' };
const inLibrary = [{ documentIds: ['slides'] }];

test.each([
  [{}, 'Synced'],
  [{ connected: false, error: 'Refused.' }, 'Connect Drelo'],
  [{ courses: [course, { ...course, id: 'left', selected: false, error: 'Removed.' }] }, 'Synced'],
  [{ sources: [failedFile], calendarError: 'No model.' }, 'Sync incomplete'],
  [{ sources: [{ ...failedFile, available: false }] }, 'Synced'],
  [{ sources: [{ ...failedFile, versions: inLibrary }] }, 'Synced'],
  [{ sources: [{ ...failedFile, failure: closed }] }, 'Synced'],
  [{ sources: [{ ...failedFile, failure: { code: 'materialBroken' } }] }, 'Synced'],
  [{ courses: [{ ...course, error: 'Notes: Closed.', parts: [{ failure: closed, error: '' }] }] }, 'Synced'],
  [{ courses: [{ ...course, error: 'Notes: Cut off.', parts: [{ error: 'Cut off.' }] }] }, 'Sync incomplete'],
  [{ courses: [unticked], sources: [failedFile], calendarError: 'No model.' }, 'Choose courses'],
  [{ courses: [{ ...unticked, failure: { code: 'courseNotEnrolled' } }] }, 'Synced'],
  [{ calendarError: 'No model.' }, 'Calendar needs attention'],
  [{ readsDates: true }, 'Checking dates…'],
  [{ courses: [course, { ...course, lastSyncedAt: null }] }, 'Not synced yet'],
])('with %j the toolbar says "%s"', (state, label) => {
  const inStep = { connected: true, courses: [course], sources: [] };
  expect(describeSyncStatus({ ...inStep, ...state } as Parameters<typeof describeSyncStatus>[0]).label).toBe(
    label,
  );
});
