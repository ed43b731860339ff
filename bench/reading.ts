// Reading a lecture of 100 slides with text and pictures (10 MB), on an ordinary and on a dense display.

import { setTimeout as pause } from 'node:timers/promises';
import { megabytesOf } from '../test/desktop/processes.ts';
import { openUnwatchedWindow } from '../test/open-unwatched-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { countAsIndexed } from '../test/pdfs/indexed.ts';
import { openStore } from '../test/pdfs/store.ts';
import { framesOfScrolling, SCROLLING_SPEED, timeToPicture } from '../test/watch-reading.ts';
import { median, percentile, printFigure } from './figure.ts';

/**
 * Opens find, pastes the word, and returns the time until a frame has shown the count. Find works during its pause
 * for the typing, so the pause is switched off: taking it off afterwards would hide that work.
 */
async function timeToFind(word: string): Promise<number> {
  // Has to equal the pause that find uses. With any other value the replacement below changes
  // nothing, and the pause is counted.
  const TYPING_PAUSE_MS = 180;
  const { setTimeout } = window;
  // A wait of 180 ms becomes 0, while one of 300 ms stays as it is. The timer called here is the
  // original, taken from the window beforehand.
  const withoutPause = (run: () => void, ms: number) => setTimeout(run, ms === TYPING_PAUSE_MS ? 0 : ms);
  Object.assign(window, { setTimeout: withoutPause });
  const start = performance.now();
  // Listeners have run by the time dispatchEvent returns. The word goes to whatever has the focus
  // then, so find must have opened and focused its field at once.
  dispatchEvent(new CustomEvent('desktop:pdf-find', { detail: 'find' }));
  document.execCommand('insertText', false, word);
  const status = document.querySelector('search output');
  if (!status) throw new Error('Find did not open.');
  do await new Promise(requestAnimationFrame);
  while (!status.textContent.startsWith('1 /'));
  await new Promise((resolve) => setTimeout(resolve));
  // Put back before the next call, which would otherwise wrap the replacement instead of the
  // browser's timer.
  Object.assign(window, { setTimeout });
  return performance.now() - start;
}

const lecture = await lecturePdf({ pages: 100, megabytes: 10 });
// Each display gets a window of its own, which is closed at the end of the round, before the next
// one opens.
for (const scale of [1, 2]) {
  await using app = await openUnwatchedWindow(scale);
  const print = (name: string, value: number, limit: number, unit = 'ms') =>
    printFigure({ name: `${name}, at ${scale}x`, value, limit, unit });
  const store = openStore(app.userData);
  // Two documents with the same bytes: the first is read and searched, while the other stays
  // unopened until the repeated openings at the end.
  const [first = '', other = ''] = [1, 2].map(() => store.addDocument(lecture, 100));
  await countAsIndexed(store);
  await store.close();
  const timeToOpen = async (id: string) => {
    // Goes to the list of courses first, so that a lecture already on screen is really opened
    // again. This and the pause come before the measured call.
    await app.evaluate(async (home) => history.pushState({}, '', home), '/courses');
    await pause(1000);
    return app.evaluate(timeToPicture, { path: `/study/${id}`, page: 1 });
  };
  await pause(1000); // gives the engine time to start
  // Has to come before any other opening to be the first since the start, although it is printed
  // last.
  const firstOpening = await timeToOpen(first);

  const jumps: number[] = [];
  // At least 30 pages lie between one target and the next, the shortest way being from 45 to 75.
  for (const page of [60, 20, 90, 45, 75, 10, 98]) {
    await pause(500);
    jumps.push(await app.evaluate(timeToPicture, { page }));
  }
  print('jump to a page far away', median(jumps), 34);

  // Back to the beginning, so that the whole lecture lies ahead of the scrolling.
  await app.evaluate(timeToPicture, { page: 1 });
  await pause(500);
  const frames = await app.evaluate(framesOfScrolling, SCROLLING_SPEED);
  print('scrolling through, 99th percentile of frames', percentile(frames, 0.99), 17);

  print('the first find, without the typing pause', await app.evaluate(timeToFind, 'phase'), 55);
  const again: number[] = [];
  for (const word of ['shifted', '푸리에', 'systems', 'factor', 'signal']) {
    await pause(300);
    again.push(await app.evaluate(timeToFind, word));
  }
  print('find another word', median(again), 55);

  // The processes are listed anew at each call, so one that has ended during the rest is no longer
  // counted.
  const megabytes = async () => (await app.processIds()).reduce((sum, pid) => sum + megabytesOf(pid), 0);
  print('memory after all that: browser and host', await megabytes(), 700, 'MB');
  await pause(20_000);
  // At 2x a picture of the same page has four times the pixels, and the limit is higher there.
  print('the same once the student has rested for 20 s', await megabytes(), scale === 1 ? 520 : 620, 'MB');

  const openings: number[] = [];
  while (openings.length < 5) openings.push(await timeToOpen(other));
  print('from opening a lecture to its first page', median(openings), 120);
  print('the same for the first since the start', firstOpening, 170);
}
