import type { LocalDatabase } from './database/index.ts';
import script from './known-links-thread.ts?thread';
import { inThread } from './thread.ts';

export interface Search {
  /** The database's. */
  file: string;
  addresses: string[];
}

const LIMIT_MS = 60_000;

/** Those of the addresses that stand in what the student was given or wrote, each with where a link to it leads. */
export async function findKnownLinks(
  { db }: LocalDatabase,
  addresses: string[],
): Promise<Record<string, string>> {
  const search: Search = { file: db.name, addresses };
  const tooSlow = new Error('Looking for known links took too long.');
  return Object.fromEntries(
    await inThread<Map<string, string>>(script, search, { limitMs: LIMIT_MS, tooSlow }),
  );
}
