// Below a course, Canvas books each request as the student's presence. Announcements it also tells outside of them.
import type { DreloCourse } from '#contracts/drelo';
import type { DreloClient, RemoteItem } from './client.ts';
import { DreloHttpError } from './errors.ts';

/** By the courses' ids on the site. */
export type Announcements = Map<number, RemoteItem[]>;

const codeOf = ({ remoteId }: DreloCourse) => `course_${remoteId}`;

/** Unless it is asked for others, the site tells those of the last two weeks. */
export const SINCE_EVER = '&start_date=1970-01-01&end_date=2100-01-01';

/** One closed course has the site refuse them all. */
export async function listAnnouncements(
  client: DreloClient,
  courses: DreloCourse[],
  period = '',
): Promise<Announcements> {
  if (courses.length === 0) return new Map();
  const codes = courses.map(codeOf).join('&context_codes[]=');
  const items = await client.list(`/api/v1/announcements?context_codes[]=${codes}${period}&per_page=100`);
  const isOf = (course: DreloCourse) => (item: RemoteItem) =>
    courses.length === 1 || item.context_code === codeOf(course);
  return new Map(courses.map((course) => [course.remoteId, items.filter(isOf(course))]));
}

/** For the look between two passes. Whatever fails in one course is the next pass's to report. */
export async function latestAnnouncements(
  client: DreloClient,
  courses: DreloCourse[],
): Promise<Announcements> {
  try {
    return await listAnnouncements(client, courses);
  } catch (error) {
    if (!(error instanceof DreloHttpError) || error.isBusy) throw error;
  }
  const found: Announcements = new Map();
  for (const course of courses) {
    const own = await listAnnouncements(client, [course]).catch((): Announcements => new Map());
    for (const [id, items] of own) found.set(id, items);
  }
  return found;
}
