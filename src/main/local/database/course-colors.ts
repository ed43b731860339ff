import type { Database } from 'better-sqlite3';
import type { Row } from '#contracts/tables';
import { COURSE_COLORS } from '#shared/colors';

/** Gives each timetable course without a colour the one that its term uses least. */
export function assignTimetableColors(db: Database): void {
  const courses = db
    .prepare<[], Pick<Row<'courses'>, 'id' | 'term_id' | 'color'>>(
      'SELECT id, term_id, color FROM courses WHERE in_timetable = 1 ORDER BY id',
    )
    .all();
  for (const course of courses.filter(({ color }) => color === null)) {
    const uses = (candidate: string) =>
      courses.filter(({ term_id, color }) => term_id === course.term_id && color?.toLowerCase() === candidate)
        .length;
    course.color = COURSE_COLORS.reduce((rarest, next) => (uses(next) < uses(rarest) ? next : rarest));
    db.prepare('UPDATE courses SET color = ? WHERE id = ?').run(course.color, course.id);
  }
}
