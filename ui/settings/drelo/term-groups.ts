import type { DreloCourse } from '#contracts/drelo';
import { currentTermId, namedYears } from '#shared/terms';

interface TermGroup {
  /** In the site's own words; may be empty. */
  term: string;
  courses: DreloCourse[];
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
    return {
      term,
      courses: courses.filter((course) => course.term === term),
      current: `${year}-${TERM_SEASON_PATTERNS[season]?.[0]}` === currentKey,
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
