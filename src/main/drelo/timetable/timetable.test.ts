import { expect, test } from 'vitest';
import { openSync } from '../../../../test/open-sync.ts';
import { lecturePage } from '../../../../test/stand-ins/catalog.ts';
import { brokenOff, type Service } from '../../../../test/stand-ins/network.ts';
import { type Course, semester } from '../../../../test/stand-ins/semester.ts';
import { meetingsOf } from '../../local/database/index.ts';
import { timetableIdentity } from './identity.ts';
import { syncCourseTimetable } from './index.ts';

const now = new Date('2026-04-15');
const link = lecturePage(semester.courses[0] as Course, now);
/**
 * Writes the addresses as a syllabus has them, with `&amp;` in single quotes, so reading them back
 * also tests the decoding. The name has no section, so the section can come only from a link.
 */
const linking = (...links: string[]) => ({
  name: 'Signals',
  syllabus_body: links.map((address) => `<a href='${address.replaceAll('&', '&amp;')}'>`).join(''),
});

// Undefined stands for no identity. The rows for it have two sections, two codes, a link of
// another year and a link to another host; the last two links are ignored, which leaves no section
// at all.
test.each([
  [
    { name: '2026-1 Linear Algebra (2)', course_code: '301.201' },
    { section: '002', code: '301.201', title: 'Linear Algebra' },
  ],
  [
    { name: '글쓰기 (013)', course_code: 'X1301.2019' },
    { section: '013', title: '글쓰기' },
  ],
  [linking(link, '/relative'), { section: '001', code: '401.301', subsubject: '000', title: 'Signals' }],
  [linking(link, link.replace('ltNo=001', 'ltNo=2')), undefined],
  [{ ...linking(link), sis_course_id: 'M1522.000900' }, undefined],
  [linking(link.replace('2026', '2025')), undefined],
  [linking(link.replace('courses.', 'other.')), undefined],
])('%j is looked up as %j', (record, identity) => {
  const term = { year: 2026, semester: 'spring' } as const;
  // `toEqual` passes over keys that are undefined, so a row can leave out a missing code or
  // subsubject.
  expect(timetableIdentity(record, term)).toEqual(identity && { ...term, ...identity });
});

/** A course that is registered, and has not been looked up yet. */
async function openCourse() {
  const student = await openSync({ now, catalog: true });
  const { database, outside } = student;
  const courseId = (await student.sync.connect('the-token-of-garam')).courses[0]?.id ?? '';
  const { signal } = new AbortController();
  return Object.assign(student, {
    courseId,
    rooms: () => meetingsOf(database, courseId).map(({ room }) => room),
    // The default record links to the lecture page and so carries a code and a subsubject, which
    // the room request needs.
    lookUp: (hoursLater = 0, record: Record<string, unknown> = linking(link)) =>
      syncCourseTimetable({
        database,
        fetch: outside.fetch,
        courseId,
        record,
        signal,
        now: new Date(now.getTime() + hoursLater * 3_600_000),
      }),
  });
}

const rooms = ['Delta Hall 105', 'Delta Hall 105'];

test('a timetable is imported, checked daily, keeps its rooms, and is left alone once edited', async () => {
  await using course = await openCourse();
  const { lookUp, outside, database, courseId } = course;
  expect([await lookUp(), course.rooms()]).toEqual(['imported', rooms]);
  expect(database.find('courses', courseId)).toMatchObject({ in_timetable: true, color: '#2563eb' });

  // Emptied so that the counts below cover only the later lookups. After 23 hours the stored
  // result still holds, and no request goes out.
  outside.requests.length = 0;
  expect([await lookUp(23), outside.requests]).toEqual(['imported', []]);
  // This answer fails the schema, so the new meetings arrive without rooms and take them from the
  // first import.
  outside.answerNext('cc101ajax', () => Response.json({ ltTime: 'changed' }));
  expect([await lookUp(25), course.rooms()]).toEqual(['imported', rooms]);
  // One request for the cookie, two search pages, of which the second brings nothing new, and one
  // for the rooms.
  expect(outside.requests).toHaveLength(4);

  // The room request is the last of a lookup, so this edit falls between the first fingerprint and
  // the second. The lookup at 50 hours notices it after the search, and the one at 100 hours
  // before asking anything.
  outside.answerNext('cc101ajax', () => {
    database.statement("UPDATE course_meetings SET room = 'Mine'").run();
    return new Response(null, { status: 500 });
  });
  expect([await lookUp(50), await lookUp(100), course.rooms()]).toEqual([
    'manual',
    'manual',
    ['Mine', 'Mine'],
  ]);
});

test('a course without a code is found by its title', async () => {
  await using course = await openCourse();
  expect(await course.lookUp(0, { name: 'Signals (1)' })).toBe('unmatched');
  // Both lookups have the same time, but another title gives another identity, so the stored
  // 'unmatched' is not reused.
  expect(await course.lookUp(0, { name: 'Signals and Systems (1)' })).toBe('imported');
  // Without a code no room request is made, so the meetings have no rooms.
  expect(course.rooms()).toEqual([null, null]);
});

/**
 * The least that is read as a section: a code, a number and the hours. Title and professor are
 * missing, which is no obstacle when the match goes by code.
 */
const card = (hours: string) =>
  `<div class="course-info-item"><input name="sbjtCd" value="401.301"><input name="ltNo" value="001">${hours}</div>`;

// Each row gives the page whose answer is replaced and the result expected. The oversized answer
// is a valid card padded to 6,000,000 characters, so only the limit of 5,242,880 bytes can refuse
// it. The contradicting one has the same code and section on two different days.
test.each<[string, string, Service, string]>([
  ['gives no cookie', 'cc100.action', () => new Response(''), 'unavailable'],
  ['redirects', 'Srch', () => Response.redirect('https://other.example/', 302), 'unavailable'],
  ['breaks off', 'Srch', brokenOff, 'unavailable'],
  ['sends too much', 'Srch', () => new Response(card('월(9:00~10:00)').padEnd(6e6)), 'unavailable'],
  [
    'contradicts itself',
    'Srch',
    () => new Response(card('월(9:00~10:00)') + card('화(9:00~10:00)')),
    'unavailable',
  ],
  ['has another layout', 'Srch', () => new Response('<table><td>401.301 월(9:00~10:00)'), 'unmatched'],
  [
    'has the hours only in a comment',
    'Srch',
    () => new Response(card('<!-- 월(9:00~10:00) -->')),
    'unmatched',
  ],
])('a catalogue that %s changes nothing, and is asked again later', async (_, page, answer, result) => {
  await using course = await openCourse();
  course.outside.answerNext(page, answer);
  expect([await course.lookUp(), await course.lookUp(0.5), course.rooms()]).toEqual([result, result, []]);
  // Two hours are past the one hour that a failure is kept, and 25 are past the 24 of an unmatched
  // result.
  expect([await course.lookUp(result === 'unavailable' ? 2 : 25), course.rooms()]).toEqual([
    'imported',
    rooms,
  ]);
});
