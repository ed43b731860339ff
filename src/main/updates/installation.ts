import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { UpdateFeed } from './desktop-updates.ts';
import { readSettings } from './release.ts';
import { Versions } from './versions.ts';
import { type Patience, webFeed } from './web-feed.ts';

/** A Mivex that came as a package, or as an update to one. */
export interface Installation {
  /** Whether the page has drawn itself in this run. */
  readonly isConfirmed: boolean;
  /** Notes that this version works. Returns the newer one that crashed, if this one has taken its place. */
  confirm(): string | undefined;
  /** Only if whoever made the package has named an address. */
  feed?: UpdateFeed | undefined;
}

interface Place {
  /** Where this version lies. */
  folder: string;
  userData: string;
  fetch: typeof globalThis.fetch;
  patience?: Patience;
}

/** Undefined when the program runs from its sources' own build. */
export function openInstallation({ folder, userData, fetch, patience }: Place): Installation | undefined {
  const versionFile = join(folder, 'version');
  if (!existsSync(versionFile)) return;
  const running = readFileSync(versionFile, 'utf8').trim();
  const versions = new Versions(join(userData, 'versions'), running);
  const settingsFile = join(folder, 'app-update.yml');
  const settings = existsSync(settingsFile) && readSettings(readFileSync(settingsFile, 'utf8'));
  const { url, publicKey } = settings || {};
  let isConfirmed = false;
  return {
    get isConfirmed() {
      return isConfirmed;
    },
    confirm() {
      isConfirmed = true;
      const crashed = process.env.MIVEX_FAILED_VERSIONS?.split(' ').filter(Boolean) ?? [];
      delete process.env.MIVEX_HAS_FALLBACK; // no other version takes over from here
      versions.confirm(crashed);
      return crashed[0];
    },
    feed: url && publicKey ? webFeed({ url, publicKey, running, versions, fetch, patience }) : undefined,
  };
}
