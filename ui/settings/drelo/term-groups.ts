import type { DreloCourse } from '#contracts/drelo';
import type { Semester } from '#core/schemas/terms';
import { kstNow } from '#shared/seoul';
import { currentSemesterForDate, currentTermId, namedYears } from '#shared/terms';

interface TermGroup {
  /** In the site's own words; may be empty. */
  term: string;
  courses: DreloCourse[];
  /** Such as 2026-spring, as far as the words tell. */
  key: string;
  current: boolean;
  order: number;
}

const TERM_SEASON_PATTERNS = [
  ['spring', /spring|봄|1\s*학기/i],
  ['summer', /summer|여름|하계/i],
  ['fall', /fall|autumn|가을|2\s*학기/i],
  ['winter', /winter|겨울|동계/i],
] as const;

export const selectedRemoteIds = (courses: DreloCourse[]) =>
  courses.filter(({ selected }) => selected).map(({ remoteId }) => remoteId);

/** The current term first, then the others from the latest back. */
export function groupCoursesByTerm(courses: DreloCourse[], now = new Date()): TermGroup[] {
  const currentKey = currentTermId([], now);
  const groups = Array.from(new Set(courses.map(({ term }) => term)), (term) => {
    const season = TERM_SEASON_PATTERNS.findIndex(([, pattern]) => pattern.test(term));
    const [first = 0, next = first] = namedYears(term);
    const year = season < 2 ? next : first;
    const key = `${year}-${TERM_SEASON_PATTERNS[season]?.[0]}`;
    return {
      term,
      courses: courses.filter((course) => course.term === term),
      key,
      current: key === currentKey,
      order: year ? year * 10 + season + 1 : 0,
    };
  });
  return groups.sort(
    (one, other) =>
      Number(other.current) - Number(one.current) ||
      other.order - one.order ||
      other.term.localeCompare(one.term, undefined, { numeric: true }),
  );
}

/** The courses that a new student most likely wants: those of the current term or, between terms, of the latest beside it. */
export function offeredCourses(courses: DreloCourse[], now = new Date()): DreloCourse[] {
  const terms = groupCoursesByTerm(courses, now);
  const { year, semester } = currentSemesterForDate(kstNow(now));
  const beside: Partial<Record<Semester, string[]>> = {
    winter: [`${year}-spring`, `${year - 1}-fall`],
    summer: [`${year}-fall`, `${year}-spring`],
  };
  const choices = [
    terms.filter(({ current }) => current),
    terms.filter(({ key }) => beside[semester]?.includes(key)).slice(0, 1),
    // Many sites keep all that is taught now in one term without a date.
    terms.filter(({ order }) => !order),
    terms.slice(0, 1),
  ];
  return choices.find((groups) => groups.length > 0)?.flatMap((group) => group.courses) ?? [];
}
