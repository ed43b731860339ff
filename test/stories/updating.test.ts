// The packed program, from a student's first stroke to the update that it restarts into.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, readdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { chromium } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { addFeed, type Publisher, writeUpdate } from '../../scripts/package/feed.ts';
import { makeVersionFolder } from '../../scripts/package/version-folder.ts';
import { archiveOf } from '../../src/main/updates/release.ts';
import { browserOptions } from '../browser.ts';
import { button } from '../controls.ts';
import { temporaryDirectory } from '../local-backend.ts';
import { addLecture } from '../open-lecture.ts';
import { fillVersion } from '../package/installed.ts';
import { newKey, serveFolder } from '../package/publisher.ts';
import { textPdf } from '../pdfs/index.ts';
import { openStore } from '../pdfs/store.ts';

/** A Mivex that lies in `folder`, for a student with an empty home. Without a display, so that this browser is its window. */
async function install(folder: string) {
  const home = temporaryDirectory();
  const userData = join(home, '.config/Mivex');
  const PATH = `${dirname(browserOptions.executablePath)}:/usr/bin:/bin`;
  const browser = await chromium.launch(browserOptions);
  onTestFinished(() => browser.close());
  const context = await browser.newContext({ locale: 'en', viewport: { width: 1440, height: 940 } });
  const { database, close } = openStore(userData);
  const onboarded_at = new Date().toISOString();
  database.update('profiles', database.userId, { onboarded_at, tutorial_step: 'completed' });
  await close();

  function start() {
    const mivex = spawn(join(folder, 'mivex'), {
      env: { HOME: home, PATH, LANG: 'en_US.UTF-8', LOG: '/dev/null' },
      detached: true,
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const lines = createInterface(mivex.stdout)[Symbol.asyncIterator]();
    const end = async (signal: NodeJS.Signals) => {
      if (mivex.exitCode !== null || mivex.signalCode) return;
      const ended = once(mivex, 'exit');
      process.kill(-Number(mivex.pid), signal);
      await ended;
    };
    onTestFinished(() => end('SIGKILL'));
    return {
      /** As when the student logs out, or the power fails. */
      end,
      /** Of the version that comes next. */
      async window() {
        const { value } = await lines.next();
        const [address] = /http\S+/.exec(value ?? '') ?? [];
        if (!address) throw new Error(`Mivex has no window: ${value}`);
        for (const page of context.pages()) await page.close();
        const page = await context.newPage();
        const goto = async (path: string) => void (await page.goto(new URL(path, address).href));
        await goto(address);
        return { page, goto, userData, update: () => button(page, 'Restart to Update').click() };
      },
    };
  }
  return { versions: join(userData, 'versions'), start };
}

test('a packed Mivex renews itself, cut off or not, and goes back when the new version crashes', async () => {
  const web = await serveFolder();
  const publisher: Publisher = { url: web.url, privateKey: newKey(), notes: 'Calmer colours.' };
  const publish = (folder: string) => writeUpdate(folder, web.folder, publisher);
  const folder = join(temporaryDirectory(), 'Mivex');
  await makeVersionFolder(folder, '1.1.0');
  await addFeed(folder, publisher);
  await publish(folder);
  writeFileSync(join(folder, 'version'), '1.0.0\n');
  copyFileSync('scripts/package/launcher.sh', join(folder, 'mivex'));
  const { versions, start } = await install(folder);

  let mivex = start();
  let window = await mivex.window();
  await button(window.page, 'Later').click();
  const lecture = await addLecture(window, await textPdf({ lines: ['Fourier transform'] }));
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
