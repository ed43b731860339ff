import { type DreloCourse, isArchived } from '#contracts/drelo';
import { dataOf } from '#contracts/local-client';
import type { Row } from '#contracts/tables';
import { type Semester, SemesterSchema } from '#core/schemas/terms';
import { getLocale } from '#messages/text';
import { kstNow } from '#shared/seoul';
import { currentTermId, formatTermLabel, termKey, type YearAndSemester } from '#shared/terms';
import { localClient } from './client.ts';
import { libraryResource } from './library-resource.ts';
import { readStored, writeStored } from './storage.ts';

export interface TermCourse {
  id: string;
  title: string;
  color: string | null;
}

export interface TermWithCourses extends YearAndSemester {
  /** Such as 2026-spring. */
  id: string;
  /** Of its row in `terms`, if it has one. */
  sourceTermId: string | null;
  label: string;
  startsOn?: string | null;
  endsOn?: string | null;
  courses: TermCourse[];
}

type TermRow = Pick<Row<'terms'>, 'id' | 'year' | 'semester' | 'starts_on' | 'ends_on'>;

const termColumns = 'id, year, semester, starts_on, ends_on';
/** Besides the current year, which is listed so that a timetable can be made before the site has courses. */
const alwaysListedYears = [2026, 2025];
const latestFirst: Semester[] = ['fall', 'summer', 'spring', 'winter'];

const emptyTerm = (term: YearAndSemester): TermWithCourses => ({
  ...term,
  id: termKey(term),
  sourceTermId: null,
  label: formatTermLabel(term, getLocale()),
  courses: [],
});

/** Both at once: the library waits for the terms. */
async function universityTerms(): Promise<TermRow[]> {
  const [{ data: profile }, { data: terms }] = await Promise.all([
    localClient.from('profiles').select('university_id').maybeSingle(),
    localClient.from('terms').select(`university_id, ${termColumns}`),
  ]);
  const university = profile?.university_id;
  return university ? (terms ?? []).filter(({ university_id }) => university_id === university) : [];
}

async function listTerms(): Promise<TermWithCourses[]> {
  const [published, courses] = await Promise.all([
    universityTerms(),
    dataOf(
      localClient
        .from('courses')
        .select(`id, title, color, terms(${termColumns})`)
        .shaped<TermCourse & { terms: TermRow | null }>()
        .order('created_at'),
    ),
  ]);
  const years = new Set([kstNow().getUTCFullYear(), ...alwaysListedYears]);
  const listed = [...years].flatMap((year) => latestFirst.map((semester) => emptyTerm({ year, semester })));
  const byId = new Map(listed.map((term) => [term.id, term]));

  function enter(row: TermRow): TermWithCourses {
    const empty = emptyTerm({ year: row.year, semester: SemesterSchema.parse(row.semester) });
    const known = byId.get(empty.id) ?? empty;
    const term = { ...known, sourceTermId: row.id, startsOn: row.starts_on, endsOn: row.ends_on };
    byId.set(term.id, term);
    return term;
  }

  for (const row of published) enter(row);
  for (const { terms: row, ...course } of courses) if (row) enter(row).courses.push(course);
  return [...byId.values()].sort(
    (one, other) =>
      other.year - one.year || latestFirst.indexOf(one.semester) - latestFirst.indexOf(other.semester),
  );
}

/** The latest term first. */
export const terms = libraryResource(listTerms);

export const loadTermsWithCourses = (options?: { force?: boolean }) => terms.load(options);

export const readSelectedTerm = () => readStored('mivex:selected-term');
export const saveSelectedTerm = (termId: string) => writeStored('mivex:selected-term', termId);

/**
 * The term to show unasked. The site's courses are all filed under spring or fall, so in summer and winter
 * the current term has none to show or to choose: the latest one that the student syncs stands in.
 */
export function defaultTermId(
  list: readonly TermWithCourses[],
  dreloCourses: readonly DreloCourse[],
  now = new Date(),
): string {
  const currentId = currentTermId(list, now);
  const isOfSite = ({ id }: TermCourse) => dreloCourses.some((course) => course.id === id);
  // In a short term, a class that the student has added would hide all that the site lists.
  const isShort = /-(?:summer|winter)$/.test(currentId);
  const counts = (courses: TermCourse[]) => (isShort ? courses.some(isOfSite) : courses.length > 0);
  if (list.some(({ id, courses }) => id === currentId && counts(courses))) return currentId;
  const isSynced = ({ id }: TermCourse) => dreloCourses.some((course) => course.id === id && course.selected);
  return list.find(({ courses }) => courses.some(isSynced))?.id ?? currentId;
}

/** The term that an address means, and its courses without the archived ones. */
export function resolveSelectedTerm(
  list: readonly TermWithCourses[],
  dreloCourses: readonly DreloCourse[],
  search: { course?: string; term?: string },
  remembered: string | null,
  now = new Date(),
): { termId: string; allowedCourseIds: string[] } {
  const holds = (term: TermWithCourses | undefined, courseId?: string) =>
    term?.courses.some(({ id }) => id === courseId);
  const named =
    list.find((term) => holds(term, search.course)) ??
    list.find(({ id, sourceTermId }) => id === search.term || sourceTermId === search.term) ??
    // A term without courses is none that the student would come back to.
    list.find(({ id, courses }) => id === remembered && courses.length > 0);
  const termId = named?.id ?? defaultTermId(list, dreloCourses, now);
  const ids = list.find(({ id }) => id === termId)?.courses.map(({ id }) => id) ?? [];
  return { termId, allowedCourseIds: ids.filter((id) => !isArchived(dreloCourses, id)) };
}
export const findCourse = (list: readonly TermWithCourses[], courseId: string | null | undefined) =>
  list.flatMap((term) => term.courses).find(({ id }) => id === courseId);
