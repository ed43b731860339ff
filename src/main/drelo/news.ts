// Who asks for a sync has often just heard that a lecture is up, or was replaced, and a notice often tells it. The next
// pass over such a course reads all of it, also when the program ends or the connection breaks before.
import type { LocalDatabase } from '../local/database/index.ts';

/** How many passes try, when some of it can't be read. */
const TRIES = 2;

const keyOf = (courseId: string) => `drelo-news:${courseId}`;

export const expectNews = (database: LocalDatabase, courseId: string): void =>
  database.setPreference(keyOf(courseId), String(TRIES));

const triesLeft = (database: LocalDatabase, courseId: string) =>
  Number(database.preference(keyOf(courseId)) ?? 0);

export const hasNews = (database: LocalDatabase, courseId: string): boolean =>
  triesLeft(database, courseId) > 0;

/** For the end of a pass that has read the course. */
export function settleNews(database: LocalDatabase, courseId: string, hasFailed: boolean): void {
  const left = triesLeft(database, courseId);
  if (left > 0) database.setPreference(keyOf(courseId), String(hasFailed ? left - 1 : 0));
}
