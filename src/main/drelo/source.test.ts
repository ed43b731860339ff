import { expect, test } from 'vitest';
import { semesterOf } from '#contracts/semesters';
import type { RemoteRecord } from './client.ts';
import { attachedFiles, type SourceKind, sourceOf } from './source.ts';

const origin = 'https://lms.example';
const course = { id: 'c', remoteId: 7, title: '', term: '', selected: true, lastSyncedAt: null, error: null };
const read = (kind: SourceKind, item: RemoteRecord) =>
  sourceOf({ course, origin, now: new Date() }, kind, { id: 1, ...item });

test.each([
  [{ excused: true, missing: true }, [], 'excused'],
  [{ submitted_at: '2026-03-01T00:00:00Z', missing: true }, [], 'submitted'],
  [{ submitted_at: '2026-03-01T00:00:00Z', workflow_state: 'graded' }, [], 'graded'],
  [{ workflow_state: 'graded', missing: true }, [], 'missing'],
  [{ workflow_state: 'unsubmitted' }, ['none'], 'not_required'],
  [{ workflow_state: 'unsubmitted' }, ['not_graded'], 'not_required'],
  [{ workflow_state: 'unsubmitted', submitted_at: 'never' }, ['online_upload'], 'unsubmitted'],
  [{ workflow_state: 'unsubmitted' }, ['on_paper'], 'unknown'],
  [null, null, 'unknown'],
])('the submission %o of the types %o is %s', (submission, types, status) => {
  expect(read('assignment', { submission, submission_types: types }).submission?.status).toBe(status);
});

test.each<[SourceKind, RemoteRecord, boolean]>([
  ['announcement', { locked_for_user: true }, true],
  ['announcement', { lock_info: { unlock_at: 'later' } }, false],
  ['discussion', { lock_info: { can_view: true } }, true],
  ['assignment', { locked_for_user: true }, true],
  ['assignment', { hidden_for_user: true }, false],
  ['page', { locked_for_user: true }, false],
  ['file', { hidden_for_user: true }, true],
  ['file', { locked_for_user: true }, false],
])('whether the student can see the %s %o: %s', (kind, item, available) => {
  expect(read(kind, item).available).toBe(available);
});

test('a source never links out of its site', () => {
  expect(read('page', { url: 'a/b', html_url: `${origin}.evil.example/` }).url).toBe(
    `${origin}/courses/7/pages/a%2Fb`,
  );
});

test.each([
  ['/courses/7/files/778/download?wrap=1', '778'],
  ['https://lms.example/users/5/files/778?verifier=a&amp;wrap=1', '778'],
  ['/files/1~778', '10000000000778'],
  ['/courses/7/files/2345~778/preview', '23450000000000778'],
  ['/courses/7/files?preview=778', '778'],
  ['/courses/7/files/folder/Week%203?sort=name&amp;preview=778', '778'],
  ['/media_attachments_iframe/778?type=video&amp;embedded=true', '778'],
  ['/courses/7/files/folder/778', undefined],
  ['../../courses/7/files/778', '778'],
  ['http://LMS.example:8080/courses/7/files/778', '778'],
  ['//lms.example/files/778', '778'],
  ['https://proxied.example/files/778', '778'],
  ['https://files-of-lms.example/files/778/download?sf_verifier=a.b', '778'],
  ['https://blogs.school.example/signals/files/778/03/reading.pdf', undefined],
  ['blogs.school.example/signals/files/778/03/reading.pdf', undefined],
  ['https://school.example/sites/default/files/778-03/reading.pdf', undefined],
  ['https://canvas.other.example/courses/7/files/778', undefined],
  ['https://canvas.other.example:443/courses/7/files?preview=778', undefined],
  ['https://lms.example@other.example/courses/7/files/778', undefined],
  ['https://lms.example/go?to=https://other.example/files/778', undefined],
])('the address %s leads to the file %s', (address, id) => {
  const site = { origin, names: new Set(['files-of-lms.example']) };
  const attached = (body: string) =>
    attachedFiles({ body, html_url: 'http://proxied.example/courses/7/pages/a' }, site).map(({ id }) => id);
  for (const body of [`<a href="${address}">Notes`, `<iframe src='${address}'>`, `<a href=${address}>Notes`])
    expect(attached(`https://other.example/ ${body}`)).toEqual(id ? [id] : []);
  expect(attached(`<img src="${address}">`)).toEqual([]);
});

test.each([
  ['2025년 2학기', '2024-01-01T00:00:00Z', 2025, 'fall'],
  ['Spring 2026', '2025-12-01T00:00:00Z', 2026, 'spring'],
  ['2026-2027 Spring', '2027-01-11T00:00:00Z', 2027, 'spring'],
  ['2026/27 Fall', '2026-08-24T00:00:00Z', 2026, 'fall'],
  ['Summer 2025', '2025-06-20T00:00:00Z', 2025, 'spring'],
  ['Winter Quarter 2026', '2025-12-18T00:00:00Z', 2026, 'spring'],
  ['', '2025-06-30T15:00:00Z', 2025, 'fall'],
  ['', '2025-12-31T15:00:00Z', 2026, 'spring'],
])('the term "%s" from %s is, in Seoul, %i %s', (name, start, year, semester) => {
  expect(semesterOf(name, start)).toEqual({ year, semester });
});
