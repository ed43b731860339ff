import type { Database } from 'better-sqlite3';
import type { Row } from '#contracts/tables';
import { COURSE_COLORS } from '#shared/colors';

/** Gives each course of the timetable, and each of the `others`, the colour that its term uses least, unless it has one. */
export function assignTimetableColors(db: Database, others: readonly string[] = []): void {
  const courses = db
    .prepare<[], Pick<Row<'courses'>, 'id' | 'term_id' | 'color'> & { in_timetable: number }>(
      'SELECT id, term_id, color, in_timetable FROM courses ORDER BY id',
    )
    .all();
  const isShown = ({ id, in_timetable }: (typeof courses)[number]) => in_timetable || others.includes(id);
  for (const course of courses.filter((one) => one.color === null && isShown(one))) {
    const uses = (candidate: string) =>
      courses.filter(({ term_id, color }) => term_id === course.term_id && color?.toLowerCase() === candidate)
        .length;
    course.color = COURSE_COLORS.reduce((rarest, next) => (uses(next) < uses(rarest) ? next : rarest));
    db.prepare('UPDATE courses SET color = ? WHERE id = ?').run(course.color, course.id);
  }
}
