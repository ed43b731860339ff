// What takes more than one request, or none, to read it as the site's own pages would.
import type { DreloCourse, DreloSource } from '#contracts/drelo';
import type { DreloClient, RemoteRecord } from './client.ts';
import { hasStatus } from './errors.ts';
import { fileLinksIn, type SiteNames } from './site-links.ts';
import { firstText, type SourceKind, sourceIdOf } from './source.ts';
import type { DreloStore } from './store.ts';

/** What the site answers where a teacher has closed something. Asking again won't mend it. */
export const CLOSED = [401, 403, 404];

const MAX_LOCATIONS = 3;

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

/** As Canvas calls the text from which a file is opened. */
const locations: Record<Exclude<SourceKind, 'file'>, string> = {
  syllabus: 'course_syllabus',
  announcement: 'discussion_topic',
  discussion: 'discussion_topic',
  assignment: 'assignment',
  page: 'wiki_page',
};

/** From where the site may let a file be opened: the texts that lead to it. */
function locationsOf(sources: DreloSource[], id: string, site: SiteNames): string[] {
  const found = sources.flatMap(({ kind, remoteId, text, linkedFileIds = [], attachmentFileIds = [] }) => {
    if (kind === 'file') return [];
    const link = fileLinksIn(text, site).find((each) => each.id === id);
    const isLinked = link || linkedFileIds.includes(id) || attachmentFileIds.includes(id);
    // A page that only a module names has no number here.
    const own = isLinked && /^\d+$/.test(remoteId) ? `${locations[kind]}_${remoteId}` : [];
    return link?.location ?? own;
  });
  return [...new Set(found)].slice(0, MAX_LOCATIONS);
}

export type RemoteFile = RemoteRecord & { id: string };

/**
 * A file, or the one that has replaced it. Canvas names that one only to who asks for the chain of a course, and
 * then denies the files of other courses and groups. Some files it opens only to who comes from a text that links to
 * them; `named` is where a link itself says so.
 */
export async function readFile(
  client: DreloClient,
  store: DreloStore,
  course: DreloCourse,
  id: string,
  wasRefused = false,
  named = '',
): Promise<RemoteFile> {
  const address = `/api/v1/files/${id}`;
  // An id above 2^53 has lost its last digits on the way.
  const asAsked = (file: RemoteRecord): RemoteFile => ({
    ...file,
    id: Number.isSafeInteger(file.id) ? String(file.id) : id,
  });
  async function openFrom(location: string): Promise<RemoteFile> {
    if (!location) return asAsked(await client.json(address));
    const file = asAsked(await client.json(`${address}?location=${location}`));
    return { ...file, opensFrom: location, url: withLocation(firstText(file.url), location) };
  }

  const first = store.source(sourceIdOf(course, 'file', { id }))?.opensFrom ?? '';
  try {
    return await openFrom(first);
  } catch (error) {
    // All other ways were tried when it was first refused.
    if (wasRefused || !hasStatus(error, CLOSED)) throw error;
    if (hasStatus(error, [404])) {
      const chain = `replacement_chain_context_type=course&replacement_chain_context_id=${course.remoteId}`;
      return asAsked(await client.json(`${address}?${chain}`));
    }
    for (const location of new Set(['', named, ...locationsOf(store.sources(course.id), id, client.names)])) {
      if (location === first) continue;
      const file = await openFrom(location).catch((other) => {
        if (!hasStatus(other, CLOSED)) throw other;
      });
      if (file) return file;
    }
    throw error;
  }
}

function withLocation(address: string, location: string): string {
  if (!URL.canParse(address)) return address; // that of a locked file is empty
  const url = new URL(address);
  url.searchParams.set('location', location);
  return url.href;
}
