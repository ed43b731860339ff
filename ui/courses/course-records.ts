import { type DreloCourse, isArchived } from '#contracts/drelo';
import type { TermCourse, TermWithCourses } from '../data/terms.ts';

export const ALL_TERMS = 'all';

export interface TermCourseRecord extends TermCourse {
  termId: string;
  /** The term's label. */
  term: string;
  isArchived: boolean;
}

/** The courses of every term, in the order of the terms. */
export function termCourseRecords(
  terms: readonly TermWithCourses[],
  dreloCourses: readonly DreloCourse[],
): TermCourseRecord[] {
  return terms.flatMap((term) =>
    term.courses.map((course) => {
      const { title = course.title } = dreloCourses.find(({ id }) => id === course.id) ?? {};
      const archived = isArchived(dreloCourses, course.id);
      return { ...course, title, termId: term.id, term: term.label, isArchived: archived };
    }),
  );
}

const inTerm = (course: TermCourseRecord, termId: string) => termId === ALL_TERMS || course.termId === termId;

export const activeCourses = (records: readonly TermCourseRecord[], termId: string) =>
  records.filter((course) => !course.isArchived && inTerm(course, termId));

export const archivedCourses = (records: readonly TermCourseRecord[], termId: string) =>
  records.filter((course) => course.isArchived && inTerm(course, termId));
