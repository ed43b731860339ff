// Fills a course's weekly meetings from the catalogue, until the student edits them.
import { z } from 'zod';
import type { ScrapedCourse } from '#core/schemas/courses';
import type { Meeting } from '#core/schemas/meetings';
import { SemesterSchema } from '#core/schemas/terms';
import { sameHours } from '#shared/meetings';
import { normalized } from '#shared/plain-words';
import { storedJson } from '../../local/checked.ts';
import {
  addMeetings,
  assignTimetableColors,
  type LocalDatabase,
  meetingsOf,
} from '../../local/database/index.ts';
import { digestJson } from '../../local/digest.ts';
import type { RemoteRecord } from '../client.ts';
import { fetchTimetableMatches, SEARCH_UNAVAILABLE } from './catalog.ts';
import { paddedSection, SEARCH_PAGE } from './catalog-pages.ts';
import { type TimetableIdentity, timetableIdentity } from './identity.ts';

const HOUR_MS = 3_600_000;

const cacheSchema = z.object({
  identity: z.string(),
  checkedAt: z.number(),
  /** Of the timetable right after the last import. */
  fingerprint: z.string().optional(),
  source: z
    .object({
      url: z.string(),
      year: z.number(),
      semester: z.string(),
      courseCode: z.string(),
      section: z.string(),
    })
    .optional(),
  result: z.enum(['unmatched', 'imported', 'unavailable']),
  error: z.string().optional(),
});

type TimetableMatchCache = z.infer<typeof cacheSchema>;
/**
 * 'manual' is not part of the cache: it is worked out on each run from the fingerprint, so the
 * last result stays stored.
 */
type TimetableResult = TimetableMatchCache['result'] | 'manual';

interface TimetableRequest {
  database: LocalDatabase;
  fetch: typeof globalThis.fetch;
  courseId: string;
  /** The course as the LMS sent it, with its syllabus. */
  record: RemoteRecord;
  signal: AbortSignal;
  now: Date;
}

/**
 * Digests the meetings together with the timetable flag, so a change to either shows. Sorting
 * makes the order of the rows irrelevant, and the fixed 'en' locale keeps that order the same on
 * differently set systems.
 */
function timetableFingerprint(database: LocalDatabase, courseId: string): string {
  const meetings = meetingsOf(database, courseId);
  meetings.sort((one, other) => JSON.stringify(one).localeCompare(JSON.stringify(other), 'en'));
  return digestJson({ enabled: Number(database.find('courses', courseId)?.in_timetable), meetings });
}

/** Fails only when it is cancelled or can't write: the catalogue's own failures are a result. */
export async function syncCourseTimetable(request: TimetableRequest): Promise<TimetableResult> {
  const { database, courseId, signal, now } = request;
  const course = database.find('courses', courseId);
  const term = course && database.find('terms', course.term_id);
  // Nothing is remembered on this return or on the one for a missing identity, so the next call
  // looks at the course again without any waiting time.
  if (!term) return 'unmatched';
  const ofTerm = { year: term.year, semester: SemesterSchema.parse(term.semester) };
  const identity = timetableIdentity(request.record, ofTerm);
  if (!identity) return 'unmatched';

  const cacheKey = `drelo-timetable:${courseId}`;
  const stored = storedJson(cacheSchema, database.preference(cacheKey));
  const fingerprint = timetableFingerprint(database, courseId);
  const isEmpty = !course.in_timetable && meetingsOf(database, courseId).length === 0;
  // A course that was made anew under its old id, with no timetable saved for it, starts afresh.
  const isRecreated =
    isEmpty &&
    stored?.fingerprint &&
    Date.parse(course.created_at) > stored.checkedAt &&
    database.preference(`drelo-removed-timetable:${courseId}`) === undefined;
  const cache = isRecreated ? undefined : stored;
  // After an import, the timetable must still have the fingerprint of that import; before one, it
  // must be empty. Anything else counts as the student's own and is not touched.
  if (cache?.fingerprint ? cache.fingerprint !== fingerprint : !isEmpty) return 'manual';
  const check = { identity: digestJson(identity), checkedAt: now.getTime() };
  // A failure is kept for one hour and any other result for 24, so a lookup that failed is
  // answered from the cache after half an hour and asked again after two.
  const keptFor = cache?.error ? HOUR_MS : 24 * HOUR_MS;
  // The clock may have been set back.
  if (cache?.identity === check.identity && Math.abs(check.checkedAt - cache.checkedAt) < keptFor)
    return cache.result;

  // The outcome is spread last, so an import replaces fingerprint and source, while a failed or
  // unmatched lookup keeps the earlier ones. Without them, an imported timetable would look like a
  // manual one on the next run. An old error is not carried over.
  function remember(outcome: Omit<TimetableMatchCache, keyof typeof check>): TimetableResult {
    const next = { ...check, fingerprint: cache?.fingerprint, source: stored?.source, ...outcome };
    database.setPreference(cacheKey, JSON.stringify(next));
    return outcome.result;
  }

  let found: ScrapedCourse[];
  try {
    found = await fetchTimetableMatches(request.fetch, identity, signal);
  } catch (error) {
    // A cancellation says nothing about the catalogue, so it goes to the caller instead of being
    // stored as 'unavailable'.
    signal.throwIfAborted();
    return remember({ result: 'unavailable', error: (error as Error).message || SEARCH_UNAVAILABLE });
  }
  // The search awaits the network, and the timetable may change meanwhile. No await follows this
  // check, so no other task of this thread can run before the write.
  if (timetableFingerprint(database, courseId) !== fingerprint) return 'manual'; // edited during the search
  const match = onlyMatch(found, identity);
  if (!match) return remember({ result: 'unmatched' });

  const { year, semester, section } = identity;
  const source = { url: SEARCH_PAGE, year, semester, courseCode: match.courseCode, section };
  // Compares the texts, so the fields of `source` must stay in the order of `cacheSchema`: url,
  // year, semester, courseCode, section. Another order would make the same section look new and
  // lose its earlier rooms.
  const isSameSection = JSON.stringify(cache?.source) === JSON.stringify(source);
  // Meetings and fingerprint have to be saved together: new meetings beside an old fingerprint
  // would pass for an edit by the student. The fingerprint is therefore taken after the meetings
  // are replaced.
  return database.transaction(() => {
    replaceMeetings(database, courseId, match.meetings, isSameSection ? meetingsOf(database, courseId) : []);
    return remember({ result: 'imported', fingerprint: timetableFingerprint(database, courseId), source });
  });
}

const comparable = (title?: string | null) => (typeof title === 'string' ? normalized(title) : undefined);

/**
 * With a code, the title plays no part. Without one, the normalized title must equal the whole
 * Korean or English title, so 'Signals' doesn't find 'Signals and Systems'.
 */
function onlyMatch(courses: ScrapedCourse[], { code, title, section }: TimetableIdentity) {
  const isOurs = ({ courseCode, titleKo, titleEn }: ScrapedCourse) =>
    code ? courseCode === code : [titleKo, titleEn].map(comparable).includes(comparable(title));
  const [match, ...others] = courses
    .filter(isOurs)
    .flatMap(({ courseCode, sections }) => sections.map((one) => ({ ...one, courseCode })))
    .filter(({ sectionNo }) => paddedSection(sectionNo) === section);
  // A section without meetings counts as no match, so it can't empty an existing timetable.
  // Neither does a choice between two fitting sections.
  return match?.meetings.length && others.length === 0 ? match : undefined;
}

/** A meeting that comes without a room keeps the one that it had among the `earlier`. */
function replaceMeetings(database: LocalDatabase, courseId: string, meetings: Meeting[], earlier: Meeting[]) {
  // Hours that moved match no earlier meeting, so they don't inherit a room. `earlier` was read by
  // the caller before the rows are deleted below.
  const withRooms = meetings.map((meeting) => ({
    ...meeting,
    room: meeting.room ?? earlier.find((one) => sameHours(one, meeting))?.room,
  }));
  database.statement('DELETE FROM course_meetings WHERE course_id = ?').run(courseId);
  addMeetings(database, courseId, withRooms);
  database.update('courses', courseId, { in_timetable: true });
  assignTimetableColors(database.db);
}
