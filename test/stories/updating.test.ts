// The packed program, from a student's first stroke to the update that it restarts into.
import { once } from 'node:events';
import { copyFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { addFeed, type Publisher, writeUpdate } from '../../scripts/package/feed.ts';
import { makeVersionFolder } from '../../scripts/package/version-folder.ts';
import { archiveOf } from '../../src/main/updates/release.ts';
import { button } from '../controls.ts';
import { temporaryDirectory } from '../local-backend.ts';
import { addLecture } from '../open-lecture.ts';
import { fillVersion } from '../package/installed.ts';
import { openDirectory, openHome } from '../package/packed-program.ts';
import { newKey, serveFolder } from '../package/publisher.ts';
import { textPdf } from '../pdfs/index.ts';

test('a packed Mivex renews itself, cut off or not, and goes back when the new version crashes', async () => {
  const web = await serveFolder();
  const publisher: Publisher = { url: web.url, privateKey: newKey(), notes: 'Calmer colours.' };
  const publish = (folder: string) => writeUpdate(folder, web.folder, publisher);
  const folder = join(openDirectory(), 'Mivex');
  await makeVersionFolder(folder, '1.1.0');
  await addFeed(folder, publisher);
  await publish(folder);
  writeFileSync(join(folder, 'version'), '1.0.0\n');
  copyFileSync('scripts/package/launcher.sh', join(folder, 'mivex'));
  const { versions, start, handOver } = await openHome(join(folder, 'mivex'));

  let mivex = start();
  let window = await mivex.window();
  await button(window.page, 'Later').click();
  const lecture = await addLecture(window, await textPdf({ lines: ['Fourier transform'] }));
  handOver();
  await lecture.open();
  await lecture.press('Pen');
  await lecture.drag([50, 100], [200, 150]);
  await mivex.end('SIGTERM');
  const findStroke = async () => {
    await window.goto(`/study/${lecture.id}`);
    await window.page.locator('[data-page="1"]').getByLabel('Drawing layer').locator('path').waitFor();
  };

  mivex = start();
  window = await mivex.window();
  await window.page.getByText('Mivex 1.1.0 is available').waitFor();
  await window.update();
  window = await mivex.window();
  await findStroke();
  expect(readdirSync(versions)).toContain('1.1.0.ran');
  await mivex.end('SIGTERM');

  const broken = temporaryDirectory();
  fillVersion(broken, '1.2.0', 'crashes');
  await publish(broken);
  const release = web.hold(archiveOf('1.2.0'));
  mivex = start();
  window = await mivex.window();
  const asked = once(web.server, 'request');
  await window.update();
  await asked;
  await mivex.end('SIGKILL');
  release();

  mivex = start();
  window = await mivex.window();
  await window.update();
  window = await mivex.window();
  await window.page.getByText('Mivex 1.2.0 couldn’t start').waitFor();
  await button(window.page, 'Continue').click();
  await findStroke();
  await mivex.end('SIGTERM');
  expect(readdirSync(versions).sort()).toEqual(['1.1.0', '1.1.0.ran', '1.2.0.failed']);
}, 300_000); // it packs a whole Mivex, and starts it six times
