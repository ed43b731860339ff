// Reading a lecture of 100 slides with text and pictures (10 MB), on an ordinary and on a dense display.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright';
import { type OpenWindow, openWindow } from '../test/open-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { openStore } from '../test/pdfs/store.ts';
import { median, percentile, printFigure } from './figure.ts';

const TYPING_PAUSE_MS = 180;
/** Pixels a millisecond: about five slides a second. */
const SCROLLING_SPEED = 2;

/** Goes to a lecture or scrolls to a page, and answers the time until a frame has shown that page's picture. */
function timeToPicture(page: Page, target: { path?: string; page: number }): Promise<number> {
  return page.evaluate(async ({ path, page }) => {
    const box = `[data-page="${page}"]`;
    const start = performance.now();
    if (path) history.pushState({}, '', path);
    else document.querySelector(box)?.scrollIntoView();
    do {
      await new Promise(requestAnimationFrame);
      if (performance.now() - start > 30_000) throw new Error(`Page ${page} was not drawn.`);
    } while (!document.querySelector(`${box} canvas`));
    await new Promise((painted) => setTimeout(painted));
    return performance.now() - start;
  }, target);
}

function framesOfScrolling(page: Page): Promise<number[]> {
  return page.locator('[data-scroll-memory="pdf"]').evaluate(async (area, speed) => {
    const frames: number[] = [];
    let last = await new Promise(requestAnimationFrame);
    for (let top = 0; top < area.scrollHeight - area.clientHeight; ) {
      area.scrollTop = top;
      const now = await new Promise(requestAnimationFrame);
      frames.push(now - last);
      top += speed * (now - last);
      last = now;
    }
    return frames;
  }, SCROLLING_SPEED);
}

/** From the end of the pause that find leaves for more typing, until the count is shown. */
async function timeToFind(page: Page, word: string): Promise<number> {
  const bar = page.getByRole('search', { name: 'Find in lecture' });
  const watch = await bar.evaluateHandle((element) => ({
    time: new Promise<number>((counted) => {
      const watchCount = ({ timeStamp }: Event) =>
        new MutationObserver(() => {
          if (element.textContent.startsWith('1 /')) counted(performance.now() - timeStamp);
        }).observe(element, { subtree: true, characterData: true });
      element.addEventListener('input', watchCount, { once: true });
    }),
  }));
  await bar.getByRole('searchbox').fill(word);
  return (await watch.evaluate(({ time }) => time)) - TYPING_PAUSE_MS;
}

/** Where the system tells, memory that processes share is counted once. */
function megabytesOf(pid: number): number {
  const shares = `/proc/${pid}/smaps_rollup`;
  const kilobytes = existsSync(shares)
    ? /^Pss:\s+(\d+)/m.exec(readFileSync(shares, 'utf8'))?.[1]
    : execFileSync('ps', ['-o', 'rss=', '-p', String(pid)], { encoding: 'utf8' });
  return Number(kilobytes) / 1024;
}

async function memoryOf({ page, hostPid }: OpenWindow): Promise<number> {
  const session = await page.context().browser()?.newBrowserCDPSession();
  const browser = (await session?.send('SystemInfo.getProcessInfo'))?.processInfo ?? [];
  return [hostPid(), ...browser.map(({ id }) => id)].reduce<number>(
    (sum, pid) => sum + megabytesOf(Number(pid)),
    0,
  );
}

const lecture = await lecturePdf({ pages: 100, megabytes: 10 });
for (const deviceScaleFactor of [1, 2]) {
  await using app = await openWindow({ deviceScaleFactor });
  const { page } = app;
  const print = (name: string, value: number, limit: number, unit = 'ms') =>
    printFigure({ name: `${name}, at ${deviceScaleFactor}x`, value, limit, unit });
  const store = openStore(app.userData);
  const path = `/study/${store.addDocument(lecture, 100)}`;
  await store.close();

  const openings: number[] = [];
  for (let round = 0; round < 5; round++) {
    await app.goto('/courses');
    await pause(1500);
    openings.push(await timeToPicture(page, { path, page: 1 }));
  }
  print('from opening the first lecture after the start to its first page', median(openings), 200);

  const jumps: number[] = [];
  for (const target of [60, 20, 90, 45, 75, 10, 98]) {
    await pause(500);
    jumps.push(await timeToPicture(page, { page: target }));
  }
  print('jump to a page far away', median(jumps), 80);

  await timeToPicture(page, { page: 1 });
  await pause(500);
  print('scrolling through, 99th percentile of frames', percentile(await framesOfScrolling(page), 0.99), 17);

  await app.command('find');
  print('find a word, after the typing pause', await timeToFind(page, 'phase'), 100);
  await pause(500);
  print('find another word', await timeToFind(page, 'shifted'), 20);
  print('memory after all that: browser and host', await memoryOf(app), 700, 'MB');
}
