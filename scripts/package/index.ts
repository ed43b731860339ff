import { mkdir, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { debianArchitecture, makeDebianPackage } from './debian.ts';
import { addFeed, readPublisher, writeUpdate } from './feed.ts';
import { makeMacApp } from './mac.ts';
import { manifestOf } from './modules.ts';
import { makeVersionFolder } from './version-folder.ts';

/**
 * Makes the one file from which a student installs Mivex on a system like this one, and returns its path. Beside it
 * lies what the web folder for updates needs, if there is one.
 */
export async function makePackage(folder: string): Promise<string> {
  const { version } = manifestOf(resolve(import.meta.dirname, '../..'));
  const publisher = readPublisher();
  const isMac = process.platform === 'darwin';
  const name = isMac ? `Mivex-${version}-${process.arch}.zip` : `mivex_${version}_${debianArchitecture}.deb`;
  const file = join(folder, name);
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  const versionFolder = join(folder, 'version');
  await makeVersionFolder(versionFolder, version);
  if (publisher) {
    await addFeed(versionFolder, publisher);
    await writeUpdate(versionFolder, folder, publisher);
  }
  await (isMac ? makeMacApp : makeDebianPackage)(versionFolder, file);
  return file;
}
