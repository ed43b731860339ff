import { assert, expect, onTestFinished, test, vi } from 'vitest';
import { onboardingSyncStatus } from '#contracts/drelo';
import { openSync, TOKEN } from '../../../test/open-sync.ts';
import { OWN_SITE } from '../../../test/stand-ins/lms.ts';
import { makeUntidy } from '../../../test/stand-ins/untidy-site.ts';

const lecture = new TextEncoder().encode(`%PDF-1.7\n${'A lecture. '.repeat(2000)}`);

async function connectUntidy() {
  const student = await openSync();
  const { lms } = student.outside;
  const untidy = makeUntidy(lms, lecture);
  const { courses } = await student.sync.connect(TOKEN, true, OWN_SITE);
  await student.sync.select(courses.map(({ remoteId }) => remoteId));
  await student.sync.idle();
  return Object.assign(student, { lms, untidy });
}

test('on an untidy site a new student gets in, finds every lecture, and leaves no trace', async () => {
  await using student = await connectUntidy();
  const { lms, untidy } = student;
  const state = student.sync.snapshot();
  expect(onboardingSyncStatus(state)).toBe('ready');
  expect([lms.views, lms.readPastLock]).toEqual([[], []]);

  const titles = student.database.rows('documents').map(({ title }) => title);
  expect(titles).toEqual(expect.arrayContaining(untidy.lectures));
  expect(titles).toHaveLength(16 + untidy.lectures.length); // the semester has a Word file besides
  const files = state.sources.filter(({ kind }) => kind === 'file');
  expect(files.filter(({ title }) => title === 'image.png')).toEqual([]);
  const refused = files.filter(({ error }) => error).map(({ title }) => title);
  expect(refused.sort()).toEqual(untidy.refused.sort());
  const readable = state.sources.filter(({ kind, text }) => kind === 'page' && text);
  // Each course has locked three, one is refused, and nothing leads to another.
  expect(readable).toHaveLength(5 * 26 - 5 * 3 - 2);
});

test('an unchanged pass over 130 pages asks little of the site, and what changes is noticed', async () => {
  await using student = await connectUntidy();
  const { lms, outside } = student;
  const before = student.sync.snapshot();
  vi.setSystemTime(Date.now() + 15 * 60_000);
  onTestFinished(() => void vi.useRealTimers());
  outside.requests.length = 0;
  student.sync.start();
  await student.sync.idle();
  const state = student.sync.snapshot();
  expect(outside.requests.length).toBeLessThanOrEqual(60);
  expect(state.sources.filter(({ kind }) => kind !== 'assignment')).toEqual(
    before.sources.filter(({ kind }) => kind !== 'assignment'),
  );

  const course = lms.courses[2];
  const page = course?.lists.pages[7];
  assert(page);
  course.record.name = 'Data Structures';
  Object.assign(page, { body: 'Read chapter 9 instead.', updated_at: new Date().toISOString() });
  await student.pass();
  expect(student.sync.store.sources().map(({ text }) => text)).toContain('Read chapter 9 instead.');
  expect(student.database.rows('courses').map(({ title }) => title)).toContain('Data Structures');
  expect(lms.views).toEqual([]);
});
