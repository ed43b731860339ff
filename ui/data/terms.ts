import { dataOf } from '#contracts/local-client';
import { coursesOfTerm, currentTermId, type Semesters } from '#contracts/semesters';
import type { Row } from '#contracts/tables';
import { SemesterSchema } from '#core/schemas/terms';
import { getLocale } from '#messages/text';
import { kstNow } from '#shared/seoul';
import { formatTermLabel, latestFirst, termKey, type YearAndSemester } from '#shared/terms';
import { localClient } from './client.ts';
import { libraryResource } from './library-resource.ts';
import { readStored, writeStored } from './storage.ts';

export interface TermCourse {
  id: string;
  title: string;
  color: string | null;
  created_at?: string;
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

const DAY_MS = 86_400_000;
const termColumns = 'id, year, semester, starts_on, ends_on';
/** Besides the current year, which is listed so that a timetable can be made before the site has courses. */
const alwaysListedYears = [2026, 2025];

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
        .select(`id, title, color, created_at, terms(${termColumns})`)
        .shaped<TermCourse & { terms: TermRow | null }>()
        .order('created_at'),
    ),
  ]);
  // In December, the classes of the next semester are on their way.
  const years = new Set([0, 31].map((days) => kstNow(Date.now() + days * DAY_MS).getUTCFullYear()));
  for (const year of alwaysListedYears) years.add(year);
  const listed = [...years].flatMap((year) =>
    SemesterSchema.options.map((semester) => emptyTerm({ year, semester })),
  );
  const byId = new Map(listed.map((term) => [term.id, term]));

  function enter(row: TermRow): TermWithCourses {
    const empty = emptyTerm({ year: row.year, semester: SemesterSchema.parse(row.semester) });
    const known = byId.get(empty.id) ?? empty;
    const term = {
      ...known,
      sourceTermId: row.id,
      startsOn: row.starts_on ?? known.startsOn,
      endsOn: row.ends_on ?? known.endsOn,
    };
    byId.set(term.id, term);
    return term;
  }

  for (const row of published) enter(row);
  for (const { terms: row, ...course } of courses) if (row) enter(row).courses.push(course);
  return [...byId.values()].sort(latestFirst);
}

/** The latest term first. */
export const terms = libraryResource(listTerms);

export const loadTermsWithCourses = (options?: { force?: boolean }) => terms.load(options);

/** The term that the student last looked at, and the one that was current then. */
export const readSelectedTerm = () => ({
  termId: readStored('mivex:selected-term'),
  during: readStored('mivex:selected-term-during'),
});

export function saveSelectedTerm(termId: string, during: string): void {
  writeStored('mivex:selected-term', termId);
  writeStored('mivex:selected-term-during', during);
}

export interface SemestersOfStudent extends Semesters {
  terms: readonly TermWithCourses[];
}

export const shownCourses = (semesters: SemestersOfStudent, termId: string, today: string): TermCourse[] =>
  coursesOfTerm(semesters, termId, today).flatMap((id) => findCourse(semesters.terms, id) ?? []);

/** The term that an address means, with the courses that it shows. */
export function resolveSelectedTerm(
  semesters: SemestersOfStudent,
  search: { course?: string; term?: string },
  remembered: ReturnType<typeof readSelectedTerm>,
  today: string,
): { termId: string; courses: TermCourse[]; currentId: string } {
  const { terms } = semesters;
  const currentId = currentTermId(semesters, today);
  const named = terms.find(({ id, sourceTermId }) => id === search.term || sourceTermId === search.term)?.id;
  const termOf = (courseId: string) =>
    // A thesis stands in two terms.
    [named, currentId].find((id) => id && coursesOfTerm(semesters, id, today).includes(courseId)) ??
    terms.find(({ courses }) => courses.some(({ id }) => id === courseId))?.id;
  // The next semester takes the place of whatever was looked at in the one before, and a term without courses is none to come back to.
  const isKept = remembered.during === currentId;
  const kept = terms.find(({ id, courses }) => isKept && id === remembered.termId && courses.length > 0)?.id;
  const termId = (search.course && termOf(search.course)) ?? named ?? kept ?? currentId;
  return { termId, courses: shownCourses(semesters, termId, today), currentId };
}

export const findCourse = (list: readonly TermWithCourses[], courseId: string | null | undefined) =>
  list.flatMap((term) => term.courses).find(({ id }) => id === courseId);
