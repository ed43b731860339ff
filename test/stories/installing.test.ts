// What Debian and Ubuntu install, upgrade and remove.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeDebianPackage } from '../../scripts/package/debian.ts';
import { makeVersionFolder } from '../../scripts/package/version-folder.ts';
import { addLecture } from '../open-lecture.ts';
import { fillVersion } from '../package/installed.ts';
import { openDirectory, openHome } from '../package/packed-program.ts';
import { textPdf } from '../pdfs/index.ts';

/** A system of its own in a folder, on which the real installer works. */
function openSystem() {
  const root = join(openDirectory(), '내 컴퓨터');
  for (const name of ['info', 'updates']) mkdirSync(join(root, 'var/lib/dpkg', name), { recursive: true });
  writeFileSync(join(root, 'var/lib/dpkg/status'), '');
  const options = [`--root=${root}`, '--force-not-root', '--force-script-chrootless', '--force-depends'];
  return {
    root,
    dpkg: (...command: string[]) => execFileSync('dpkg', [...options, ...command], { stdio: 'pipe' }),
  };
}

test.runIf(existsSync('/usr/bin/dpkg-deb'))(
  'a student writes in an installed Mivex, also while it is upgraded, and keeps the lecture when it is removed',
  async () => {
    const packages = openDirectory();
    const [first, next] = [join(packages, 'first.deb'), join(packages, 'next.deb')];
    const folder = join(packages, 'version');
    await makeVersionFolder(folder, '1.0.0');
    await makeDebianPackage(folder, first);
    expect(statSync(first).size).toBeLessThan(80_000_000);
    fillVersion(folder, '1.1.0', 'works');
    await makeDebianPackage(folder, next);

    const { root, dpkg } = openSystem();
    dpkg('--install', first);
    const { start, handOver } = await openHome(join(root, 'usr/bin/mivex'));
    const mivex = start();
    const window = await mivex.window();
    const lecture = await addLecture(window, await textPdf({ lines: ['Fourier transform'] }));
    handOver();
    dpkg('--install', next); // no file of the first is left where it was installed
    await lecture.open();
    await lecture.press('Pen');
    await lecture.drag([50, 100], [200, 150]);
    await lecture.saved();
    await mivex.end('SIGTERM');

    dpkg('--install', next); // now nobody needs the first any more
    expect(execFileSync('du', ['-sk', root], { encoding: 'utf8' })).toMatch(/^\d{1,4}\t/);
    dpkg('--remove', 'mivex');
    expect(existsSync(join(root, 'usr/lib/mivex'))).toBe(false);
    expect((await lecture.inOtherReader()).annotations.length).toBeGreaterThan(0);
  },
  300_000,
);
