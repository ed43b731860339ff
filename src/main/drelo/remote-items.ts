// What takes more than one request, or none, to read it as the site's own pages would.
import type { DreloCourse } from '#contracts/drelo';
import type { DreloClient, RemoteRecord } from './client.ts';
import { hasStatus } from './errors.ts';

/** What the site answers where a teacher has closed something. Asking again won't mend it. */
export const CLOSED = [401, 403, 404];

/**
 * A page's title and text. Whenever Canvas serves the page itself, it counts a visit, and ticks off what a module asks
 * the student to view. It doesn't for the page's last revision. Where the site keeps those back, a page is visited only
 * if there `isNews` in it; otherwise nothing is returned.
 */
export async function readPage(
  client: DreloClient,
  coursePath: string,
  name: string,
  isNews: boolean,
): Promise<RemoteRecord> {
  const path = `${coursePath}/pages/${encodeURIComponent(name)}`;
  try {
    const { title, body, updated_at } = await client.json(`${path}/revisions/latest`);
    return { title, body: body ?? '', updated_at };
  } catch (error) {
    if (!hasStatus(error, CLOSED)) throw error;
    return isNews ? client.json(path) : {};
  }
}

/**
 * A file, or the one that has replaced it. Canvas names that one only to who asks for the chain of a course, and
 * then denies the files of other courses and groups.
 */
export async function readFile(
  client: DreloClient,
  course: DreloCourse,
  id: string | number,
): Promise<RemoteRecord> {
  const path = `/api/v1/files/${id}`;
  try {
    return await client.json(path);
  } catch (error) {
    if (!hasStatus(error, [404])) throw error;
    const chain = `replacement_chain_context_type=course&replacement_chain_context_id=${course.remoteId}`;
    return client.json(`${path}?${chain}`);
  }
}

const AT_ONCE = 3;
const TURN_MS = 15 * 60_000;

/** Of things that no list dates, those whose turn it is: asking for all of them at each pass would be a burden. */
export function inTurn<Item>(items: Item[], now = Date.now()): Item[] {
  const first = (Math.floor(now / TURN_MS) * AT_ONCE) % (items.length || 1);
  return [...items.slice(first), ...items.slice(0, first)].slice(0, AT_ONCE);
}
