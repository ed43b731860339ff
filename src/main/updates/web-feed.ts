import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { readBounded } from '../bounded-body.ts';
import type { UpdateFeed } from './desktop-updates.ts';
import { feedFile, isNewer, type Release, readRelease } from './release.ts';
import { unpack } from './unpack.ts';
import type { Versions } from './versions.ts';

const LONGEST_FEED_BYTES = 100_000;
const LARGEST_ARCHIVE_BYTES = 300_000_000;
const MOST_REDIRECTS = 5;
/** What makes the launcher start the newest version again. */
const RESTART_CODE = 75;

/** In milliseconds: how long the server may say nothing, and how long a whole download may take. */
export interface Patience {
  silence: number;
  whole: number;
}

interface FeedParts {
  /** The web folder that holds the feed and the archives. */
  url: string;
  publicKey: string;
  running: string;
  versions: Versions;
  fetch: typeof globalThis.fetch;
  patience: Patience | undefined;
}

/** A folder on the web, as `npm run package` fills it. */
export function webFeed(parts: FeedParts): UpdateFeed {
  const { publicKey, running, versions, fetch, patience = { silence: 30_000, whole: 30 * 60_000 } } = parts;
  const folder = parts.url.endsWith('/') ? parts.url : `${parts.url}/`;
  let release: Release | undefined;
  let prepared: string | undefined;

  /** Gives `read` the answer, and ends it when the server falls silent. */
  async function get<Result>(file: string, read: (answer: Response, heard: () => void) => Promise<Result>) {
    const controller = new AbortController();
    const giveUp = () => controller.abort(new Error('The server of the updates doesn’t answer.'));
    const timers = [patience.silence, patience.whole].map((time) => setTimeout(giveUp, time));
    try {
      let url = new URL(file, folder);
      for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
        const answer = await fetch(url, { signal: controller.signal });
        if (answer.ok) return await read(answer, () => timers[0]?.refresh());
        await answer.body?.cancel();
        const location = answer.headers.get('location');
        if (!location) throw new Error(`The server of the updates answered ${answer.status}.`);
        url = new URL(location, url);
      }
      throw new Error('The server of the updates sends the request on without an end.');
    } finally {
      timers.forEach(clearTimeout);
    }
  }

  /** Writes the archive, which is what was signed when this returns. */
  async function fetchArchive({ file, size, sha512 }: Release, path: string): Promise<void> {
    const handle = await open(path, 'wx');
    try {
      const hash = createHash('sha512');
      let received = 0;
      await get(file, async ({ body }, heard) => {
        for await (const chunk of body ?? []) {
          heard();
          received += chunk.length;
          if (received > size) break;
          hash.update(chunk);
          await handle.appendFile(chunk);
        }
      });
      if (received !== size || hash.digest('base64') !== sha512)
        throw new Error('The update didn’t arrive as it was signed.');
    } finally {
      await handle.close();
    }
  }

  return {
    async check() {
      const text = await get(feedFile, (answer) => readBounded(answer, LONGEST_FEED_BYTES));
      const found = readRelease(text.toString(), publicKey);
      if (!isNewer(found.version, running) || versions.hasFailed(found.version)) return null;
      if (found.size > LARGEST_ARCHIVE_BYTES) throw new Error('The update is too large.');
      release = found;
      return found;
    },
    async download() {
      const wanted = release;
      if (!wanted) throw new Error('There is no update.');
      prepared = await versions.prepare(wanted.version, async (temporary) => {
        const archive = join(temporary, 'archive');
        await fetchArchive(wanted, archive);
        const unpacked = join(temporary, 'unpacked');
        await unpack(archive, unpacked);
        return unpacked;
      });
    },
    async stage() {
      if (!release || !prepared) return 'update-not-available';
      await versions.putInPlace(prepared, release.version);
      prepared = undefined;
      return 'update-downloaded';
    },
    install() {
      process.exitCode = RESTART_CODE;
    },
  };
}
