import { isArchived, isFollowed } from '#contracts/drelo';
import { coursesOfTerm, followedCourses, isTaught } from '#contracts/semesters';
import type { SemestersOfStudent, TermCourse } from '../data/terms.ts';

export const ALL_TERMS = 'all';

export interface TermCourseRecord extends TermCourse {
  termId: string;
  /** The term's label. */
  term: string;
  isFollowed: boolean;
  isArchived: boolean;
  isTaught: boolean;
}

/** The courses of every term, in the order of the terms. */
export function termCourseRecords(semesters: SemestersOfStudent, today: string): TermCourseRecord[] {
  const { terms, drelo } = semesters;
  const taught = followedCourses(semesters).filter((course) => isTaught(course, today));
  return terms.flatMap((term) =>
    term.courses.map((course) => {
      const onSite = drelo.courses.find(({ id }) => id === course.id);
      return {
        ...course,
        title: onSite?.title ?? course.title,
        termId: term.id,
        term: term.label,
        isFollowed: isFollowed(onSite),
        isArchived: isArchived(drelo.courses, course.id),
        isTaught: taught.some(({ id }) => id === course.id),
      };
    }),
  );
}

interface RecordedSemesters extends SemestersOfStudent {
  records: readonly TermCourseRecord[];
}

export function shownCourses(data: RecordedSemesters, termId: string, today: string): TermCourseRecord[] {
  if (termId === ALL_TERMS) return data.records.filter((course) => course.isFollowed);
  const ids = coursesOfTerm(data, termId, today);
  return ids.flatMap((id) => data.records.find((course) => course.id === id) ?? []);
}

export const archivedCourses = (records: readonly TermCourseRecord[], termId: string) =>
  records.filter((course) => course.isArchived && (termId === ALL_TERMS || course.termId === termId));
