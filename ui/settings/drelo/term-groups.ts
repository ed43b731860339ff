import type { DreloCourse } from '#contracts/drelo';
import { holdsSemesterOnSite } from '#contracts/semesters';
import { type Semester, SemesterSchema } from '#core/schemas/terms';
import { currentSemesterForDate, namedSeason, namedYears, termKey } from '#shared/terms';

interface TermGroup {
  /** In the site's own words; may be empty. */
  term: string;
  courses: DreloCourse[];
  /** Such as 2026-spring, as far as the words tell. */
  key: string | undefined;
  current: boolean;
  order: number;
}

export const selectedRemoteIds = (courses: DreloCourse[]) =>
  courses.filter(({ selected }) => selected).map(({ remoteId }) => remoteId);

/** The current term first, then the others from the latest back. */
export function groupCoursesByTerm(courses: DreloCourse[], today: string): TermGroup[] {
  const groups = Array.from(new Set(courses.map(({ term }) => term)), (term): TermGroup => {
    const semester = namedSeason(term);
    const [first = 0, next = first] = namedYears(term);
    const year = semester === 'spring' || semester === 'summer' ? next : first;
    const named = year && semester ? { year, semester } : undefined;
    const ofTerm = courses.filter((course) => course.term === term);
    return {
      term,
      courses: ofTerm,
      key: named && termKey(named),
      current: ofTerm.some((course) => holdsSemesterOnSite(course, named, today)),
      order: year ? year * 10 + (semester ? SemesterSchema.options.indexOf(semester) + 1 : 0) : 0,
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
export function offeredCourses(courses: DreloCourse[], today: string): DreloCourse[] {
  const terms = groupCoursesByTerm(courses, today);
  const { year, semester } = currentSemesterForDate(new Date(today));
  const beside: Record<Semester, string[]> = {
    winter: [`${year}-spring`, `${year - 1}-fall`],
    spring: [`${year}-fall`, `${year}-spring`],
    summer: [`${year}-fall`, `${year}-spring`],
    fall: [`${year + 1}-spring`, `${year}-fall`],
  };
  const choices = [
    terms.filter(({ current }) => current),
    terms.filter(({ key }) => key && beside[semester].includes(key)).slice(0, 1),
    // Many sites keep all that is taught now in one term without a date.
    terms.filter(({ order }) => !order),
    terms.slice(0, 1),
  ];
  return choices.find((groups) => groups.length > 0)?.flatMap((group) => group.courses) ?? [];
}
