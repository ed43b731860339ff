/*
 * Runs the synchronisation against a simulated site and checks what reaches the library. A test
 * usually enrols first, then changes the site's records or prepares a faulty answer, runs a pass,
 * and compares the snapshot with the one before. The site's records are live objects: a change to
 * them takes effect at the next request, so the order of changes and passes matters. An answer
 * given to `answerNext` serves one matching request, after which the site answers normally again.
 * What is removed stays in the snapshot with `available` false, and most tests rest on that
 * difference.
 */
import { assert, expect, onTestFinished, test, vi } from 'vitest';
import { type DreloSnapshot, mayBeMended } from '#contracts/drelo';
import { explainStored, Failure, toStored } from '#contracts/failures';
import { openSync, TOKEN } from '../../../test/open-sync.ts';
import { brokenOff } from '../../../test/stand-ins/index.ts';
import { USER_CONTENT_HOST } from '../../../test/stand-ins/lms.ts';
import { fileRecord } from '../../../test/stand-ins/lms-records.ts';

/**
 * Taken from the failure itself, so that the expected line in the table of faults follows its
 * wording.
 */
const { message: UNREACHABLE } = new Failure('dreloUnreachable');

/** Connected, with "Signals and Systems" in step. `site` is what its teacher can change. */
async function openCourse(settings?: Parameters<typeof openSync>[0]) {
  // `Object.assign` returns the same object that `openSync` made, so `await using` in a test still
  // disposes of it. `first` is the snapshot after enrolment, the state against which later passes
  // are compared.
  const student = await openSync(settings);
  const first = await student.enrol();
  const [site] = student.outside.lms.courses;
  assert(site);
  // A function, since the table must be read anew after each change. `pluck` gives the bare `data`
  // column instead of rows.
  const history = () => student.database.db.prepare('SELECT data FROM drelo_history').pluck().all();
  return Object.assign(student, { first, site, history });
}

/**
 * Titles of the sources that are kept but marked as unavailable. A source that has left the
 * library altogether does not show up here.
 */
const gone = ({ sources }: DreloSnapshot) =>
  sources.filter(({ available }) => !available).map(({ title }) => title);
const failing = (status: number) => () => new Response(null, { status });

test('the whole semester arrives, and a second pass finds nothing new', async () => {
  await using student = await openSync({ now: new Date('2026-11-05T10:00:00+09:00') });
  const first = await student.enrol(5);
  const counts: Record<string, number> = {};
  for (const { kind } of first.sources) counts[kind] = (counts[kind] ?? 0) + 1;
  // Sixteen assignments and, below, sixteen events: here each assignment has a single deadline. A
  // graded discussion with checkpoints would give two.
  expect(counts).toEqual({
    syllabus: 5,
    announcement: 18,
    assignment: 16,
    page: 10,
    discussion: 5,
    file: 17,
  });
  expect(first.courses.filter(({ lastSyncedAt, error }) => lastSyncedAt && !error)).toHaveLength(5);
  expect(first.events).toHaveLength(16);
  expect(first.events[2]).toMatchObject({
    title: 'Problem set 6: Filters',
    date: '2026-11-06',
    time: '23:59',
  });

  // The history receives the former state of a source when another replaces it. An empty table
  // after the second pass therefore proves that no source was rewritten, which equal snapshots
  // alone would not show.
  const second = await student.pass();
  expect(gone(second)).toEqual([]);
  expect(second.events).toEqual(first.events);
  expect(student.database.db.prepare('SELECT * FROM drelo_history').all()).toEqual([]);
  // After a restart the snapshot can only come from what was stored, so this compares the database
  // with what the pass reported.
  await student.restart();
  expect(student.sync.snapshot().sources).toEqual(second.sources);
});

test('250 assignments are all there', async () => {
  await using student = await openCourse();
  student.outside.lms.pageSize = 100;
  // At 100 to a page, 250 records take three answers: 100, 100 and 50. The records carry nothing
  // but an id, so missing names and dates must be bearable too.
  student.site.lists.assignments = Array.from({ length: 250 }, (_, index) => ({ id: 1000 + index }));
  const { sources } = await student.pass();
  // The assignments from enrolment are no longer listed and stay as unavailable sources. Without
  // the check of `available` they would be counted as well.
  expect(sources.filter(({ kind, available }) => kind === 'assignment' && available)).toHaveLength(250);
});

test.each([401, 403, 404])(
  'whichever area answers %i is closed: no failure, and nothing gone',
  async (status) => {
    await using student = await openCourse();
    const { site, outside } = student;
    // No file 999 exists. A dead link in a notice must not count as a failure either, or `error`
    // would not be null below.
    site.lists.announcements.push({ id: 900, message: '<a href="/courses/101/files/999">Deleted</a>' });
    // Moves along with each round. Compared with the first value alone, a later pass that did not
    // finish would go unnoticed.
    let last = student.first.courses[0]?.lastSyncedAt;
    for (const area of Object.keys(site.lists)) {
      // Replaces the whole object, so the area of the round before is open again and just one is
      // closed at a time.
      site.closed = { [area]: status };
      // With an empty file list, only a link in the closed area leads to the handout.
      if (area !== 'files') outside.answerNext('files?', () => Response.json([]));
      const state = await student.pass();
      expect(state.courses[0]?.error, area).toBeNull();
      expect(state.courses[0]?.lastSyncedAt, area).not.toBe(last);
      last = state.courses[0]?.lastSyncedAt;
      expect(gone(state), area).toEqual([]);
    }
  },
);

test('a file whose id has lost its last digits is named, and hides no other', async () => {
  await using student = await openCourse();
  const { files } = student.site.lists;
  // 2 ** 56 lies above 2 ** 53 - 1, the largest integer up to which a JavaScript number tells
  // neighbours apart. Such an id may stand for another file, so it must be refused rather than
  // rounded.
  files.push({ ...files[0], id: 2 ** 56, display_name: 'Of another institution.pdf' });
  student.outside.lms.upload(student.site, 'New.pdf', new TextEncoder().encode('%PDF-1.7'));
  const { courses, sources } = await student.pass();
  expect(courses[0]?.error).toBe('Of another institution.pdf: Drelo sent an item ID that is too large.');
  // The id will be just as large at the next pass, so trying again cannot help.
  expect(mayBeMended(courses[0] ?? toStored())).toBe(false);
  expect(sources.map(({ title }) => title)).toContain('New.pdf');
});

test('a token that is revoked in the middle of a pass is not taken for a closed area', async () => {
  await using student = await openCourse();
  const { outside, first } = student;
  // The token ends before the 401 is sent, so later requests are refused as well. That is what
  // sets this case apart from a closed area, where the same status comes while the token still
  // works elsewhere.
  outside.answerNext('assignments?', () => {
    outside.lms.knowsToken = false;
    return failing(401)();
  });
  const { sources, ...state } = await student.pass();
  expect(state).toMatchObject({ needsReconnect: true, connected: false });
  // Nothing may be marked as gone: a refused token says nothing about what the teacher removed.
  expect(sources).toEqual(first.sources);
});

test.each([
  ['sends the student to its login page', undefined],
  ['sends the student to sign in elsewhere', () => Response.redirect('http://sso.school.example/', 302)],
  ['refuses the file', failing(401)],
])('a token that ends while files arrive is noticed when the site %s', async (_, answer) => {
  await using student = await openCourse();
  const { outside, site } = student;
  const names = ['Week 8.pdf', 'Week 9.txt'];
  // Takes the id of the second file alone. The first can arrive before the token ends, so the pass
  // stops with part of its work done.
  const [, { id } = {}] = names.map((name) =>
    outside.lms.upload(site, name, new TextEncoder().encode('%PDF-1.7')),
  );
  const address = `/files/${id}/download`;
  outside.answerNext(address, (request) => {
    outside.lms.knowsToken = false;
    // The first row of the table has no answer of its own and falls through to a redirect to the
    // login page of the same site.
    return answer?.() ?? Response.redirect(new URL('/login', request.url), 302);
  });
  expect(await student.pass()).toMatchObject({ needsReconnect: true, connected: false });
  outside.lms.knowsToken = true;
  await student.sync.connect(TOKEN);
  const { sources } = await student.pass();
  // One version each: the second file is caught up on, the first is not stored twice, and no login
  // page was kept as a file's content.
  expect(sources.filter(({ title }) => names.includes(title)).map(({ versions }) => versions.length)).toEqual(
    [1, 1],
  );
});

test('what the teacher removes is marked as gone, but a file only after a pass without failures', async () => {
  await using student = await openCourse();
  const { lists } = student.site;
  lists.assignments.pop();
  lists.pages.pop();
  lists.files.pop();
  // This one failure is enough to hold back the removal of files, since a discussion that could
  // not be read might still link to one.
  student.outside.answerNext('discussion_topics?per_page', failing(500));
  const state = await student.pass();
  // The assignment and the page are gone at once, because their own lists were read in full. The
  // file follows in the next pass, which has no failure.
  expect(gone(state)).toEqual(['Lab report: RC filters', 'Instructor']);
  expect(state.events.map(({ title }) => title)).not.toContain('Lab report: RC filters');
  expect(gone(await student.pass())).toContain('Week 3 - Convolution.pdf');
});

test('with the list of files closed, links still lead to files, and what is removed or replaced is noticed', async () => {
  await using student = await openCourse();
  const { site, outside } = student;
  const { lists, record } = site;
  const [replaced, removed] = lists.files.slice(-2);
  assert(replaced && removed);
  site.closed = { files: 403 };
  lists.modules = [];
  // The link keeps the id of the old upload, though a newer file of the same name is added below.
  lists.pages[0] = { ...lists.pages[0], body: `<a href="/courses/101/files/${replaced.id}">Notes</a>` };
  lists.files = lists.files.filter((file) => file !== removed);
  const { id } = outside.lms.upload(site, String(replaced.display_name), new TextEncoder().encode('%PDF-'));
  const linked = outside.lms.upload(site, 'Reading list.txt', new TextEncoder().encode('Books'));
  record.syllabus_body += `<a href="/courses/101/files/${linked.id}/preview">Reading list</a>`;

  const state = await student.pass();
  expect(state.courses[0]?.error).toBeNull();
  // The page stood in a module alone.
  expect(gone(state)).toEqual(['Class hours', removed.display_name]);
  const versionsOf = (title: unknown) =>
    state.sources
      .filter((source) => source.title === title)
      .map(({ remoteId, versions }) => [remoteId, versions.length]);
  // One source, not two: it has taken over the id of the new upload and keeps the old content as
  // its earlier version.
  expect(versionsOf(replaced.display_name)).toEqual([[String(id), 2]]);
  expect(versionsOf('Reading list.txt')).toEqual([[String(linked.id), 1]]);
});

test.each([
  ['assignments?', brokenOff, `assignment: ${UNREACHABLE}`],
  ['pages/instructor', failing(500), 'Instructor: Drelo could not complete this request (500).'],
  ['pages/class-hours', failing(500), 'Module page: Drelo could not complete this request (500).'],
  ['modules?', () => new Response('<title>Sign in</title>'), 'Modules: Drelo sent something other than'],
  ['files?', failing(500), 'file: Drelo could not complete this request (500).'],
])('a failure at %s is named, loses nothing, and the next pass mends it', async (address, fault, line) => {
  await using student = await openCourse();
  const [page] = student.site.lists.pages;
  // A listed page whose `updated_at` equals the stored one is not read again. Without a new date,
  // the request for `pages/instructor` would not be made, and the prepared fault would never
  // strike.
  Object.assign(page ?? {}, { updated_at: new Date().toISOString() });
  student.outside.answerNext(address, fault);
  const state = await student.pass();
  const { lastSyncedAt } = student.first.courses[0] ?? {};
  // `lastSyncedAt` is still that of the enrolment: a pass with a failure does not count as a
  // completed one.
  expect(state.courses[0]).toMatchObject({ lastSyncedAt, error: expect.stringContaining(line) });
  // The Korean explanation must hold no remains of the English message, nor begin with a raw area
  // name in small letters such as `assignment`.
  expect(explainStored(state.courses[0] ?? toStored(), 'ko')).not.toMatch(/Drelo (could|sent)|reach|^[a-z]/);
  expect(gone(state)).toEqual([]);
  expect((await student.pass()).courses[0]?.error).toBeNull();
});

test('what is locked or held back later keeps its text, and shows a newer one once it is open', async () => {
  await using student = await openCourse();
  const { lists } = student.site;
  const [page, assignment, topic] = [lists.pages[0], lists.assignments[0], lists.announcements[0]];
  assert(page && assignment && topic);
  const texts = ({ sources }: DreloSnapshot) =>
    [page, assignment, topic].map(
      (item) => sources.find(({ title }) => title === (item.title ?? item.name))?.text,
    );
  // Copies, because the lines below change the live records. They serve to restore the assignment
  // and the topic later.
  const before = { page: { ...page }, assignment: { ...assignment }, topic: { ...topic } };
  Object.assign(page, { locked_for_user: true, body: 'Corrected', updated_at: new Date().toISOString() });
  // The description is withheld while the deadline moves. The new date must be taken over though
  // the old text is kept, so only the `due_at` line of the text changes below.
  Object.assign(assignment, { locked_for_user: true, description: null, due_at: '2027-03-01T15:00:00Z' });
  // The site puts a lock notice in place of the message. It must not overwrite the text that the
  // student already has.
  Object.assign(topic, { lock_info: { can_view: false }, message: 'This topic is locked until March 1.' });
  const [pageText, assignmentText, topicText] = texts(student.first);
  const state = await student.pass();
  expect(texts(state)).toEqual([
    pageText,
    assignmentText?.replace(/due_at: .*/, 'due_at: 2027-03-01T15:00:00Z'),
    topicText,
  ]);
  expect(student.outside.lms.readPastLock).toEqual([]);

  // `updated_at` stays as it was during the lock. What was stored while the page was locked must
  // therefore not make it look already read, or 'Corrected' would never arrive.
  Object.assign(page, { locked_for_user: false });
  Object.assign(assignment, before.assignment);
  // The copy may have no `lock_info` of its own, and `Object.assign` removes nothing, so the lock
  // is cleared explicitly first.
  Object.assign(topic, { lock_info: undefined }, before.topic);
  expect(texts(await student.pass())).toEqual(['Corrected', assignmentText, topicText]);
});

test('where a site keeps its revisions back, a page is visited once, and again only when it has changed', async () => {
  await using student = await openSync();
  const { lms } = student.outside;
  lms.showsRevisions = false;
  // The page has moved to `hours`, while what leads to it still uses `class-hours`. It must be
  // recognised by that former address and not be visited again as a new one.
  Object.assign(lms.courses[0]?.unlistedPages[0] ?? {}, { url: 'hours', formerUrl: 'class-hours' });
  await student.enrol();
  await student.pass();
  // Enrolment and a further pass together make one visit to each page.
  expect(lms.views).toEqual(['page instructor', 'page class-hours']);
  Object.assign(lms.courses[0]?.lists.pages[0] ?? {}, { updated_at: new Date().toISOString() });
  expect((await student.pass()).courses[0]?.error).toBeNull();
  // Only the page with a new date is visited again; the first two entries are those from before.
  expect(lms.views.slice(2)).toEqual(['page instructor']);
});

test('where the list of pages is hidden, the home page is visited once, and stays in step', async () => {
  await using student = await openSync();
  const { lms } = student.outside;
  const [course] = lms.courses;
  assert(course);
  const [home] = course.lists.pages;
  assert(home);
  Object.assign(course.record, { default_view: 'wiki' });
  Object.assign(home, { front_page: true, locked_for_user: true });
  course.closed = { pages: 404 };
  await student.enrol();
  // Each call runs a whole pass before it looks, so the order of the expectations below is also
  // the order of the passes.
  const textOf = async (title: unknown) =>
    (await student.pass()).sources.find((source) => source.title === title)?.text;
  // A locked home page is saved without text and is not remembered as known. So the next pass asks
  // for the front page again and notices that it has opened.
  expect(await textOf(home.title)).toBe('');
  Object.assign(home, { locked_for_user: false, body: 'Welcome' });
  expect(await textOf(home.title)).toBe('Welcome');
  home.body = 'Read chapter 9.';
  expect(await textOf(home.title)).toBe('Read chapter 9.');
  // The changed text arrived without a second visit: once the home page is known, it is read by
  // its address and not as news.
  expect([lms.views, lms.readPastLock]).toEqual([['page instructor'], []]);

  // Another page becomes the home. The student looks for news the day after.
  home.front_page = false;
  course.unlistedPages.push({ page_id: 900, url: 'week-9', title: 'Week 9', body: 'New', front_page: true });
  expect(await textOf('Week 9')).toBeUndefined();
  // 25 hours are 90,000,000 ms, just over the 86,400,000 after which a known home page counts as
  // old.
  vi.setSystemTime(Date.now() + 25 * 3_600_000);
  onTestFinished(() => void vi.useRealTimers());
  // This pass is not asked for by the student. Though the known page is old by now, the front page
  // is left alone, and the number of visits stays at one.
  student.sync.start();
  await student.sync.idle();
  expect(lms.views).toHaveLength(1);
  expect(await textOf('Week 9')).toBe('New');
});

test('a graded discussion has a deadline for the first post and one for the replies', async () => {
  await using student = await openCourse();
  const discussion = {
    ...student.site.lists.assignments[0],
    name: 'Week 4 debate',
    due_at: null,
    submission: { workflow_state: 'submitted', submitted_at: '2027-01-02T00:00:00Z' },
    checkpoints: [
      { tag: 'reply_to_entry', due_at: '2027-03-05T14:59:00Z' },
      { tag: 'reply_to_topic', due_at: '2027-03-02T14:59:00Z' },
    ],
  };
  student.site.lists.assignments = [discussion];
  const { events, sources } = await student.pass();
  // 14:59 UTC is 23:59 at +09:00, so both dates stay on the same day. The checkpoints are given in
  // the opposite order.
  expect(events.map(({ title, date }) => [title, date])).toEqual([
    ['Week 4 debate · first post', '2027-03-02'],
    ['Week 4 debate · replies', '2027-03-05'],
  ]);
  const statusOf = (part: string) =>
    sources.find(({ title }) => title === `Week 4 debate · ${part}`)?.submission?.status;
  // The submission belongs to the discussion as a whole and proves the first post alone. Whether
  // the replies were written cannot be told from it.
  expect([statusOf('first post'), statusOf('replies')]).toEqual(['submitted', 'unknown']);
});

test('a file that a notice names too early comes as soon as it is there, however many others are known', async () => {
  await using student = await openCourse();
  const { site, outside } = student;
  const { lms } = outside;
  const bytes = new TextEncoder().encode('Notes');
  for (let week = 1; week <= 12; week++) lms.upload(site, `Week ${week}.txt`, bytes);
  // Only a record so far: the notice links to id 7777 before the site has such a file, so the
  // first pass meets a dead link.
  const late = fileRecord(7777, 'Week 13.txt', 0, '2026-03-02T00:00:00Z');
  const links = [...site.lists.files, late].map(({ id }) => `<a href="/courses/101/files/${id}">Notes</a>`);
  site.lists.announcements.push({ id: 900, message: links.join('') });
  site.closed = { files: 403 };
  await student.pass();
  site.unlistedFiles.push(lms.store('Week 13.txt', bytes, late));
  // The late file comes last among the links, behind more than a dozen known ones. Rechecks spent
  // on those first must not keep it waiting.
  const { sources } = await student.pass();
  expect(sources.find(({ title }) => title === 'Week 13.txt')?.versions).toHaveLength(1);
});

test('a notice’s files arrive where the teacher hides all else, also by an address of the site’s domain for files', async () => {
  await using student = await openCourse();
  const { site, outside } = student;
  site.closed = { files: 403, pages: 404, modules: 404 };
  await student.restart();
  const [carried, linked] = ['Carried.txt', 'Linked.txt'].map((name) =>
    outside.lms.store(name, new TextEncoder().encode(name)),
  );
  assert(carried && linked);
  site.unlistedFiles.push(carried, linked);
  // The link names another host than the site, and the other file comes as an attachment without a
  // link. Both ways must lead to a file.
  const message = `<a href="https://${USER_CONTENT_HOST}/files/${linked.id}/download?download_frd=1">Notes</a>`;
  site.lists.announcements.push({ id: 900, message, attachments: [carried] });
  const { sources } = await student.pass();
  const versionsOf = (name: string) => sources.find(({ title }) => title === name)?.versions.length;
  expect([versionsOf('Carried.txt'), versionsOf('Linked.txt')]).toEqual([1, 1]);
});

test('a picture in a text is no file, and one that was taken for a file leaves the library', async () => {
  await using student = await openCourse();
  const { site, first, outside } = student;
  const picture = outside.lms.store('image.png', new TextEncoder().encode('A picture'));
  const linked = outside.lms.store('Map.png', new TextEncoder().encode('A picture too'));
  site.unlistedFiles.push(picture, linked);
  // The `>` within the quoted `alt` would end the tag too early for a simple search, and the
  // address after it would be misread.
  const show = ({ id }: typeof picture) => `<img alt="a > b" src="/courses/101/files/${id}/preview">`;
  const message = `${show(picture)}<a href="/courses/101/files/${linked.id}">${show(linked)}</a>`;
  site.lists.announcements.push({ id: 900, message });
  const [lecture] = first.sources.filter(({ kind }) => kind === 'file');
  assert(lecture);
  const id = `${lecture.courseId}:file:${picture.id}`;
  // Puts the picture into the library as though an earlier pass had taken it for a file.
  student.sync.store.saveSources([
    { ...lecture, id, remoteId: String(picture.id), title: 'image.png', versions: [] },
  ]);
  const titles = (await student.pass()).sources.map(({ title }) => title);
  // `titles` includes unavailable sources, so the picture must be removed outright, not just
  // marked as gone. The other picture stays because an `<a>` around it links to it.
  expect([titles.includes('image.png'), titles.includes('Map.png')]).toEqual([false, true]);
});

test('a syllabus copied from an earlier year belongs to the year of its term', async () => {
  await using student = await openCourse({ now: new Date('2026-04-05T10:00:00+09:00') });
  student.site.record.created_at = '2025-12-10T00:00:00Z';
  // The record dates from December 2025, but the term lies in 2026. The date is moved up to the
  // first moment of that year.
  expect((await student.pass()).sources[0]).toMatchObject({
    kind: 'syllabus',
    updatedAt: '2026-01-01T00:00:00Z',
  });
});

test('syllabi that are too much for one answer are read one by one', async () => {
  await using student = await openCourse();
  student.site.record.syllabus_body = 'The midterm is on May 4.';
  // Declares 31,457,280 bytes, though the body is a single bracket. Only this first request is
  // affected; the later ones, course by course, bring the text.
  const headers = { 'content-length': String(30 * 2 ** 20) };
  student.outside.answerNext('syllabus_body', () => new Response('[', { headers }));
  const { courses, sources } = await student.pass();
  expect([courses[0]?.error, sources[0]?.text]).toEqual([null, 'The midterm is on May 4.']);
});

test('the history keeps the last twenty states of a source', async () => {
  await using student = await openCourse();
  const [syllabus] = student.first.sources;
  assert(syllabus);
  for (let edit = 1; edit <= 30; edit++)
    student.sync.store.saveSources([{ ...syllabus, text: `Edit ${edit}` }]);
  // Thirty saves replace thirty states: the original and edits 1 to 29. The last twenty are edits
  // 10 to 29, and edit 30 is the present state, which is not history.
  expect(student.history()).toHaveLength(20);
  expect(student.history().at(-1)).toContain('Edit 29');
});

test('a deadline that is ticked off stays so when it moves', async () => {
  await using student = await openCourse();
  const id = student.first.events[0]?.id ?? '';
  const { completedAt } = student.sync.setEventCompleted(id, true).events[0] ?? {};
  Object.assign(student.site.lists.assignments[0] ?? {}, { due_at: '2027-03-01T15:00:00Z' });
  // 15:00 UTC on 1 March is midnight of 2 March at +09:00. The event keeps its id when its date
  // moves, and the tick hangs on that id.
  expect((await student.pass()).events[0]).toMatchObject({
    id,
    date: '2027-03-02',
    time: '00:00',
    completedAt,
  });
  // An event that is not ticked off has null here, and null on both sides would satisfy the match
  // above as well.
  expect(completedAt).toEqual(expect.any(String));
  expect(student.sync.setEventCompleted(id, false).events[0]?.completedAt).toBeNull();
  expect(() => student.sync.setEventCompleted('due:nothing', true)).toThrow('no longer available');
});

test('one closed course keeps no news of the others back', async () => {
  await using student = await openSync();
  await student.enrol(3);
  const [open, closed] = student.outside.lms.courses;
  assert(open && closed);
  closed.closed = { announcements: 403 };
  const isThere = (title: string) => student.sync.store.sources().some((source) => source.title === title);
  open.lists.announcements.push({ id: 900, title: 'Room changed', posted_at: new Date().toISOString() });
  student.sync.checkAnnouncements();
  await student.sync.idle();
  expect(isThere('Room changed')).toBe(true);
  // Dated long ago, unlike the first notice. The full pass must bring it all the same, with the
  // other course still closed.
  open.lists.announcements.push({ id: 901, title: 'No class', posted_at: '2020-01-01T00:00:00Z' });
  const { courses, sources } = await student.pass();
  expect([isThere('No class'), gone({ sources } as DreloSnapshot)]).toEqual([true, []]);
  expect(courses.map(({ error }) => error)).toEqual(courses.map(() => null));
});

test('the check between passes speaks only of new announcements', async () => {
  const changed = vi.fn();
  await using student = await openCourse({ changed });
  const check = async () => {
    // Forgets the calls made by enrolment and earlier checks, so that the count is that of this
    // check alone.
    changed.mockClear();
    student.sync.checkAnnouncements();
    await student.sync.idle();
    return changed.mock.calls.length;
  };
  expect(await check()).toBe(0);
  // Replaces the whole list, so the earlier announcements are missing from it. The check adds what
  // is new but, as the last line expects, marks nothing as gone.
  student.site.lists.announcements = [{ id: 900, title: 'Room changed' }];
  expect(await check()).toBe(1);
  expect(student.sync.snapshot().sources.at(-1)?.title).toBe('Room changed');
  expect(gone(student.sync.snapshot())).toEqual([]);
});
