import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { makeMacApp } from '../../scripts/package/mac.ts';
import { temporaryDirectory } from '../local-backend.ts';
import { fillVersion } from './installed.ts';

/** As a Mac does it: each file keeps its mode. */
async function unzip(file: string, folder: string): Promise<void> {
  for (const entry of Object.values((await JSZip.loadAsync(readFileSync(file))).files)) {
    if (entry.dir) continue;
    const path = join(folder, entry.name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, await entry.async('nodebuffer'), { mode: Number(entry.unixPermissions) & 0o777 });
  }
}

test('the zipped app for a Mac starts its version, and has what its property list names', async () => {
  const folder = temporaryDirectory();
  const file = join(folder, 'Mivex.zip');
  fillVersion(join(folder, 'version'), '1.2.0', 'works');
  await makeMacApp(join(folder, 'version'), file);
  await unzip(file, join(folder, '내 앱'));
  const contents = join(folder, '내 앱/Mivex.app/Contents');
  const list = readFileSync(join(contents, 'Info.plist'), 'utf8');
  const properties = Object.fromEntries(
    [...list.matchAll(/<key>(\w+)<\/key>\s*<string>(.*?)<\/string>/g)].map(([, name, value]) => [
      name,
      value,
    ]),
  );
  expect(properties).toMatchObject({ CFBundleName: 'Mivex', CFBundleShortVersionString: '1.2.0' });
  expect(existsSync(join(contents, 'Resources', `${properties.CFBundleIconFile}.icns`))).toBe(true);
  const korean = readFileSync(join(contents, 'Resources/ko.lproj/InfoPlist.strings'), 'utf8');
  const reasons = Object.keys(properties).filter((name) => name.endsWith('UsageDescription'));
  expect(reasons).toEqual(['NSCalendarsUsageDescription', 'NSCalendarsFullAccessUsageDescription']);
  for (const reason of reasons) expect(korean).toContain(`${reason} = "`);

  const log = join(folder, 'log');
  const program = join(contents, 'MacOS', String(properties.CFBundleExecutable));
  execFileSync(program, { env: { HOME: folder, VERSIONS: folder, LOG: log } });
  expect(readFileSync(log, 'utf8')).toBe('1.2.0\n');
});
