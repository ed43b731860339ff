/*
 * Checks that a replaced lecture reaches the student although its course closes the lists of files
 * and pages. openHidden builds the courses, enrols the student and returns helpers that all work
 * on the fifth course: one uploads a corrected lecture, one tells whether a second version has
 * arrived, and one moves the clock and runs a pass. The tests differ in what prompts the reading:
 * a press, an announcement, or only time. Where passes run by the clock, some tests also limit
 * their requests.
 */
import { assert, expect, onTestFinished, test, vi } from 'vitest';
import { openSync } from '../../../test/open-sync.ts';
import { brokenOff } from '../../../test/stand-ins/index.ts';

const MINUTE = 60_000;
const WEEKS = 12;
const LECTURE = 'Week 7.txt';
const textOf = (text: string) => new TextEncoder().encode(text);

/** Five courses whose teachers hide Pages and Files. Each week has a page in a module, which links to its lecture. */
async function openHidden({ keepsFileIds = false } = {}) {
  const student = await openSync();
  const { lms, requests } = student.outside;
  Object.assign(lms, { pageSize: 100, maxEmbeddedItems: 100, keepsFileIds });
  for (const course of lms.courses) {
    const items = [];
    for (let week = 1; week <= WEEKS; week++) {
      const { id } = lms.upload(course, `Week ${week}.txt`, textOf(`Week ${week} of ${course.record.name}`));
      const body = `<a href="/courses/${course.record.id}/files/${id}">Lecture</a>`;
      const page = { url: `week-${week}`, title: `Week ${week}`, body };
      // Weeks stay below 100, so no two courses share a page id: week 7 of course 3 gets 307.
      course.unlistedPages.push({ ...page, page_id: Number(course.record.id) * 100 + week });
      items.push({ id: Number(id), type: 'Page', page_url: page.url, title: page.title });
    }
    course.lists.modules = [{ id: Number(course.record.id), items_count: WEEKS, items }];
    course.closed = { files: 403, pages: 404 };
  }
  await student.enrol(5);
  const taught = lms.courses[4];
  assert(taught);
  // Relies on the snapshot listing the courses in the order of lms.courses, so that index 4 is the
  // same course in both.
  const { id: courseId } = student.sync.snapshot().courses[4] ?? {};
  // laterPass moves the date, which would otherwise stay moved for the tests that follow.
  onTestFinished(() => void vi.useRealTimers());

  return Object.assign(student, {
    taught,
    replaceLecture: () => lms.upload(taught, LECTURE, textOf('Corrected')),
    hasNewLecture: () =>
      student.sync.store.sources(courseId).find(({ title }) => title === LECTURE)?.versions.length === 2,
    /** A pass by the clock. Returns how many requests it made. */
    async laterPass() {
      // Date.now() is already the moved date here, so the steps add up: the second call is at
      // least 32 minutes past the start.
      vi.setSystemTime(Date.now() + 16 * MINUTE);
      requests.length = 0;
      student.sync.start();
      await student.sync.idle();
      return requests.length;
    },
  });
}

test.each([{ keepsFileIds: false }, { keepsFileIds: true }])(
  'a lecture that was replaced is there after one press of the button (%o)',
  async (site) => {
    await using student = await openHidden(site);
    student.replaceLecture();
    await student.pass();
    expect(student.hasNewLecture()).toBe(true);
    expect(student.outside.lms.views).toEqual([]);
  },
);

test('when the connection breaks after a press, the next pass brings the lecture', async () => {
  await using student = await openHidden();
  student.replaceLecture();
  student.outside.answerNext('/courses?', brokenOff);
  await student.pass();
  expect(student.hasNewLecture()).toBe(false);
  await student.laterPass();
  expect(student.hasNewLecture()).toBe(true);
});

test('after a notice, its course is read whole once, also when the first pass breaks off', async () => {
  await using student = await openHidden();
  const { taught, outside, sync } = student;
  await student.laterPass();
  // Looked up before the upload, so that this is the id of the lecture about to be replaced.
  const { id } = taught.lists.files.find(({ display_name }) => display_name === LECTURE) ?? {};
  student.replaceLecture();
  taught.lists.announcements.push({ id: 9001, title: 'Slides are up', posted_at: new Date().toISOString() });
  sync.checkAnnouncements();
  await sync.idle();
  // What the announcement has set off must outlast a restart, as the pass that reads the course
  // comes only afterwards.
  await student.restart();
  // A 500 doesn't mean that the file is gone: LinkedFiles keeps it known and throws, so a later
  // pass asks again.
  outside.answerNext(`/files/${id}`, () => new Response(null, { status: 500 }));
  await student.laterPass();
  expect(student.hasNewLecture()).toBe(false);
  await student.laterPass();
  expect(student.hasNewLecture()).toBe(true);
  // Were the course still marked for a whole reading, this third pass would repeat it.
  expect(await student.laterPass()).toBeLessThanOrEqual(60);
});

test('what nobody tells of comes when it has waited longest, at 60 requests a pass', async () => {
  await using student = await openHidden();
  await student.laterPass();
  student.replaceLecture();
  let passes = 0;
  while (!student.hasNewLecture()) {
    // The number of passes is checked only after the loop, which ends when the lecture arrives.
    expect(await student.laterPass()).toBeLessThanOrEqual(60 + 3); // and the new lecture itself
    passes++;
  }
  // 120 pages and lectures, at some 25 in each pass.
  expect(passes).toBeLessThanOrEqual(5);
});
