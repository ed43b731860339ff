import type { DreloCourse } from '#contracts/drelo';
import type { TermCourse, TermWithCourses } from '../data/terms.ts';

export const ALL_TERMS = 'all';

export interface TermCourseRecord extends TermCourse {
  termId: string;
  /** The term's label. */
  term: string;
  /** False for a course that was added by hand. */
  isSynced: boolean;
}

/** The courses of every term, in the order of the terms. */
export function termCourseRecords(
  terms: readonly TermWithCourses[],
  dreloCourses: readonly DreloCourse[],
): TermCourseRecord[] {
  return terms.flatMap((term) =>
    term.courses.map((course) => {
      const { title = course.title, selected = false } =
        dreloCourses.find(({ id }) => id === course.id) ?? {};
      return { ...course, title, termId: term.id, term: term.label, isSynced: selected };
    }),
  );
}

const inTerm = (course: TermCourseRecord, termId: string) => termId === ALL_TERMS || course.termId === termId;

export const syncedCourses = (records: readonly TermCourseRecord[], termId: string) =>
  records.filter((course) => course.isSynced && inTerm(course, termId));

export const archivedCourses = (records: readonly TermCourseRecord[], termId: string) =>
  records.filter((course) => !course.isSynced && inTerm(course, termId));
