import { createWriteStream } from 'node:fs';
import { chmod, copyFile, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { pipeline } from 'node:stream/promises';
import JSZip from 'jszip';

const parts = import.meta.dirname;

/** Makes the zipped app, which takes the version folder along. */
export async function makeMacApp(versionFolder: string, file: string): Promise<void> {
  const root = `${file}.root`;
  const contents = join(root, 'Mivex.app/Contents');
  const resources = join(contents, 'Resources');
  await mkdir(join(contents, 'MacOS'), { recursive: true });
  await mkdir(join(resources, 'ko.lproj'), { recursive: true });
  const version = (await readFile(join(versionFolder, 'version'), 'utf8')).trim();
  const properties = await readFile(join(parts, 'mac/Info.plist'), 'utf8');
  await writeFile(join(contents, 'Info.plist'), properties.replaceAll('VERSION', version));
  await copyFile(join(parts, 'mac/InfoPlist.strings'), join(resources, 'ko.lproj/InfoPlist.strings'));
  await copyFile(join(parts, 'mac/Mivex.icns'), join(resources, 'Mivex.icns'));
  await copyFile(join(parts, 'launcher.sh'), join(contents, 'MacOS/Mivex'));
  await chmod(join(contents, 'MacOS/Mivex'), 0o755);
  await rename(versionFolder, join(resources, 'app'));
  await zip(root, file);
  await rm(root, { recursive: true });
}

async function zip(root: string, file: string): Promise<void> {
  const archive = new JSZip();
  for (const entry of await readdir(root, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const path = join(entry.parentPath, entry.name);
    archive.file(relative(root, path), await readFile(path), { unixPermissions: (await stat(path)).mode });
  }
  const stream = archive.generateNodeStream({ platform: 'UNIX', compression: 'DEFLATE', streamFiles: true });
  await pipeline(stream, createWriteStream(file));
}
