// The one module that speaks to the university's course catalogue.
import type { ScrapedCourse } from '#core/schemas/courses';
import type { Meeting } from '#core/schemas/meetings';
import { sameHours } from '#shared/meetings';
import { readBounded, readBoundedJson } from '../../bounded-body.ts';
import { withTimeLimit } from '../client.ts';
import {
  LECTURE_PAGE,
  paddedSection,
  parseTarvelLecture,
  parseTarvelSearchHtml,
  SEARCH_PAGE,
  TARVEL_BASE,
  TARVEL_SEMESTER_CODE,
  TarvelLectureSchema,
} from './catalog-pages.ts';
import type { TimetableIdentity } from './identity.ts';

const SEARCH_MS = 15_000;
const MAX_PAGES = 20;
/**
 * Holds for each answer on its own, at 5,242,880 bytes, not for the search as a whole.
 */
const MAX_ANSWER_BYTES = 5 * 1024 * 1024;
export const SEARCH_UNAVAILABLE = 'TARVEL timetable search is unavailable.';

type Post = (page: string, form: URLSearchParams, referer: string) => Promise<Response>;

/** The sections that the catalogue finds for the identity, each as a course of its own. */
export async function fetchTimetableMatches(
  transport: typeof globalThis.fetch,
  identity: TimetableIdentity,
  signal: AbortSignal,
): Promise<ScrapedCourse[]> {
  // The same limited signal goes to the cookie request and to every post, so the 15 seconds cover
  // the whole lookup and not each request.
  const post = await openSession(transport, withTimeLimit(signal, SEARCH_MS));
  const courses = await search(post, identity);
  // A timetable without rooms is better than none.
  const withRooms = await addTimetableRooms(post, courses, identity).catch(() => courses);
  // The catch above also swallows a cancellation, so the caller's own signal is checked again
  // here. Running out of time during the room request merely leaves the rooms out.
  signal.throwIfAborted();
  return withRooms;
}

/** The catalogue answers only those who bring the cookie of its search page. */
async function openSession(transport: typeof globalThis.fetch, signal: AbortSignal): Promise<Post> {
  const welcome = await transport(SEARCH_PAGE, { redirect: 'manual', signal });
  // Only the headers matter here, so the body is dropped unread.
  await welcome.body?.cancel();
  // Keeps the name and value of each cookie and drops its attributes: 'A=1; Path=/' and 'B=2;
  // Secure' become 'A=1; B=2'.
  const cookie = welcome.headers
    .getSetCookie()
    .map((line) => line.split(';')[0])
    .join('; ');
  if (!cookie) throw new Error(SEARCH_UNAVAILABLE);
  return async (page, form, referer) => {
    const answer = await transport(`${TARVEL_BASE}/${page}`, {
      method: 'POST',
      headers: { cookie, 'content-type': 'application/x-www-form-urlencoded; charset=UTF-8', referer },
      body: form.toString(),
      redirect: 'manual',
      signal,
    });
    // Redirects aren't followed, so a 302 arrives here as an answer that isn't ok and fails like a
    // server error.
    if (answer.ok) return answer;
    await answer.body?.cancel();
    throw new Error(SEARCH_UNAVAILABLE);
  };
}

/** Past the last page the catalogue may repeat it, so the search ends with the first page that brings nothing new. */
async function search(post: Post, { year, semester, code, title }: TimetableIdentity) {
  const found = new Map<string, ScrapedCourse>();
  for (let page = 1; page <= MAX_PAGES; page++) {
    const form = new URLSearchParams({
      workType: 'S',
      pageNo: String(page),
      srchOpenSchyy: String(year),
      srchOpenShtm: TARVEL_SEMESTER_CODE[semester],
      ...(code ? { srchSbjtCd: code } : { srchSbjtNm: title }),
    });
    const html = await readBounded(
      await post('cc100InterfaceSrch.action', form, SEARCH_PAGE),
      MAX_ANSWER_BYTES,
    );
    const known = found.size;
    for (const course of parseTarvelSearchHtml(html.toString())) {
      // Code and section together tell entries apart, for example '401.301/001', since one code
      // can have several sections.
      const key = `${course.courseCode}/${course.sections[0]?.sectionNo}`;
      const earlier = found.get(key);
      // A repeated entry is fine as long as its whole section is equal, professor and capacity
      // included. The same section with other hours leaves no way to tell which is right.
      if (earlier && JSON.stringify(earlier.sections) !== JSON.stringify(course.sections)) {
        throw new Error('TARVEL returned conflicting timetable sections.');
      }
      found.set(key, course);
    }
    // An empty first page ends the search here too, with an empty list, as the count stays at 0.
    if (found.size === known) return [...found.values()];
  }
  // Reached when even page 20 brought something new. A cut-off list could hide a second match, so
  // it counts as a failure.
  throw new Error('TARVEL timetable search returned too many sections to match safely.');
}

/**
 * Asks for rooms only when code and subsubject are known and exactly one course fits; otherwise
 * the courses come back as they were. A failed request or an unreadable answer throws, which the
 * caller turns into courses without rooms.
 */
async function addTimetableRooms(post: Post, courses: ScrapedCourse[], identity: TimetableIdentity) {
  const { year, semester, code, section, subsubject } = identity;
  const [match, ...others] = courses.filter(
    ({ courseCode, sections }) =>
      courseCode === code && paddedSection(sections[0]?.sectionNo ?? '') === section,
  );
  if (!code || !subsubject || !match || others.length > 0) return courses;
  // Serves twice: as the form that is sent, and as the values that the answer has to repeat. The
  // semester code is cut in half, so spring gives 'U000200001' and 'U000300001'.
  const asked = {
    openSchyy: String(year),
    openShtmFg: TARVEL_SEMESTER_CODE[semester].slice(0, 10),
    openDetaShtmFg: TARVEL_SEMESTER_CODE[semester].slice(10),
    sbjtCd: code,
    ltNo: section,
    sbjtSubhCd: subsubject,
  };
  const form = new URLSearchParams(asked);
  const answer = await post('cc101ajax.action', form, `${LECTURE_PAGE}?${form}`);
  const lecture = TarvelLectureSchema.parse(await readBoundedJson(answer, MAX_ANSWER_BYTES));
  // Brings the answer into the shape of `asked`: the code moves up from `LISTTAB01`, and a section
  // of 1 becomes '001'.
  const answered = {
    ...lecture,
    sbjtCd: lecture.LISTTAB01.sbjtCd,
    ltNo: paddedSection(lecture.LISTTAB01.ltNo),
  };
  const names = Object.keys(asked) as (keyof typeof asked)[];
  // An answer about another term or section must not lend its rooms to this one.
  if (names.some((name) => answered[name] !== asked[name])) return courses;

  const detailed = parseTarvelLecture(lecture);
  function withRoom(meeting: Meeting): Meeting {
    // Two detailed meetings at the same hours could name different rooms, so the meeting changes
    // only when exactly one fits.
    const [same, ...more] = detailed.filter((one) => sameHours(one, meeting));
    return same && more.length === 0 ? { ...meeting, room: same.room } : meeting;
  }
  const sections = match.sections.map((one) => ({ ...one, meetings: one.meetings.map(withRoom) }));
  return courses.map((course) => (course === match ? { ...match, sections } : course));
}
