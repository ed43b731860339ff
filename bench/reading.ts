// Reading a lecture of 100 slides with text and pictures (10 MB), on an ordinary and on a dense display.

import { setTimeout as pause } from 'node:timers/promises';
import { megabytesOf } from '../test/desktop/processes.ts';
import { openUnwatchedWindow } from '../test/open-unwatched-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { openStore } from '../test/pdfs/store.ts';
import { framesOfScrolling, SCROLLING_SPEED, timeToPicture } from '../test/watch-reading.ts';
import { median, percentile, printFigure } from './figure.ts';

const TYPING_PAUSE_MS = 180;

/** Opens find and pastes the word at once, which leaves it the least time. Returns when the count is shown. */
async function timeToFind(word: string): Promise<number> {
  dispatchEvent(new CustomEvent('desktop:pdf-find', { detail: 'find' }));
  const start = performance.now();
  document.execCommand('insertText', false, word);
  const status = document.querySelector('search output');
  if (!status) throw new Error('Find did not open.');
  await new Promise<void>((counted) => {
    const look = () => status.textContent.startsWith('1 /') && counted();
    new MutationObserver(look).observe(status, { subtree: true, characterData: true });
  });
  return performance.now() - start;
}

const lecture = await lecturePdf({ pages: 100, megabytes: 10 });
for (const scale of [1, 2]) {
  await using app = await openUnwatchedWindow(scale);
  const print = (name: string, value: number, limit: number, unit = 'ms') =>
    printFigure({ name: `${name}, at ${scale}x`, value, limit, unit });
  const store = openStore(app.userData);
  const [first, ...others] = Array.from({ length: 6 }, () => `/study/${store.addDocument(lecture, 100)}`);
  await store.close();
  const timeToOpen = async (path?: string) => {
    await app.evaluate(async (home) => history.pushState({}, '', home), '/courses');
    await pause(2000);
    return app.evaluate(timeToPicture, { path, page: 1 });
  };
  const firstOpening = await timeToOpen(first);

  const jumps: number[] = [];
  for (const page of [60, 20, 90, 45, 75, 10, 98]) {
    await pause(500);
    jumps.push(await app.evaluate(timeToPicture, { page }));
  }
  print('jump to a page far away', median(jumps), 80);

  await app.evaluate(timeToPicture, { page: 1 });
  await pause(500);
  const frames = await app.evaluate(framesOfScrolling, SCROLLING_SPEED);
  print('scrolling through, 99th percentile of frames', percentile(frames, 0.99), 17);

  print(
    'find a word, after the typing pause',
    (await app.evaluate(timeToFind, 'phase')) - TYPING_PAUSE_MS,
    100,
  );
  const again: number[] = [];
  for (const word of ['shifted', '푸리에', 'systems', 'factor', 'signal']) {
    await pause(300);
    again.push((await app.evaluate(timeToFind, word)) - TYPING_PAUSE_MS);
  }
  print('find another word', median(again), 20);

  const megabytes = (await app.processIds()).reduce((sum, pid) => sum + megabytesOf(pid), 0);
  print('memory after all that: browser and host', megabytes, 700, 'MB');

  const openings: number[] = [];
  for (const path of others) openings.push(await timeToOpen(path));
  print('from opening a lecture to its first page', median(openings), 200);
  print('the same for the first since the start', firstOpening, 200);
}
