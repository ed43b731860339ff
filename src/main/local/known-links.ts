import type { DreloSource } from '#contracts/drelo';
import type { LocalDatabase } from './database/index.ts';
import type { LocalFiles } from './files.ts';
import script from './known-links-thread.ts?thread';
import { plainFileExtension } from './plain-files.ts';
import { inThread } from './thread.ts';

const LIMIT_MS = 60_000;

export interface Search {
  addresses: string[];
  /** The path of the database. */
  database: string;
  /** The paths of a course's plain files, whose text is kept nowhere else. */
  plainFiles: string[];
}

interface Parts {
  database: LocalDatabase;
  files: LocalFiles;
  store: { sources(): Pick<DreloSource, 'title' | 'versions'>[] };
}

/** Those of the addresses that stand in what the student was given or wrote, each with where a link to it leads. */
export async function findKnownLinks(
  { database, files, store }: Parts,
  addresses: string[],
): Promise<Record<string, string>> {
  const plainFiles = store
    .sources()
    .flatMap(({ title, versions }) => (plainFileExtension.test(title) ? versions.slice(-1) : []))
    .map(({ path }) => files.documentPath(path));
  const search: Search = { addresses, database: database.db.name, plainFiles };
  const tooSlow = new Error('Looking for known links took too long.');
  const found = await inThread<Map<string, string>>(script, search, { limitMs: LIMIT_MS, tooSlow });
  return Object.fromEntries(found);
}
