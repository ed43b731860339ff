// What is saved of some courses: the records of their site, and the documents of the library.
import type { Row } from '#contracts/tables';
import type { SourceParts } from './parts.ts';

type Courses = { id: string }[];
type DocumentHeading = Pick<Row<'documents'>, 'id' | 'course_id' | 'title' | 'storage_path' | 'created_at'>;

export function recordsOfCourses({ store }: Pick<SourceParts, 'store'>, courses: Courses) {
  const courseIds = new Set(courses.map(({ id }) => id));
  return store.sources().filter(({ courseId }) => courseIds.has(courseId));
}

export function documentsOfCourses({ database }: Pick<SourceParts, 'database'>, courses: Courses) {
  const ids = JSON.stringify(courses.map(({ id }) => id));
  const select = `SELECT id, course_id, title, storage_path, created_at FROM documents
    WHERE course_id IN (SELECT value FROM json_each(?)) ORDER BY rowid`;
  return database.statement(select).all(ids) as DocumentHeading[];
}
