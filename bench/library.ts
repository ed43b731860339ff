// The built program in its own window, with hundreds and then thousands of documents at the library's top level.
import { readFileSync } from 'node:fs';
import { openMeasuredProgram } from '../test/desktop/measured-program.ts';
import { browserProcesses, megabytesOf } from '../test/desktop/processes.ts';
import { until } from '../test/desktop/until.ts';
import { lecturePdf, textPdf } from '../test/pdfs/index.ts';
import { countAsIndexed } from '../test/pdfs/indexed.ts';
import { openStore } from '../test/pdfs/store.ts';
import { median, printFigure } from './figure.ts';

/** More than are in view. */
const LARGE_LECTURES = 24;

type Store = ReturnType<typeof openStore>;

/**
 * Opens the store on the program's own data, and is called while the program isn't running: before
 * the first start, and again after a series of starts has ended. countAsIndexed follows the
 * change, so the new documents are there for it, and closing comes last.
 */
async function changeLibrary(change: (store: Store) => Promise<void>): Promise<void> {
  const store = openStore(program.userData);
  await change(store);
  await countAsIndexed(store);
  await store.close();
}

/** The semester's lectures over and over, and at the top some of 10 MB. */
async function addLectures({ database, pdfs, addDocument }: Store): Promise<void> {
  const lectures = database.rows('documents').map(({ id }) => readFileSync(pdfs.path(id)));
  // Runs from 24 to 499, which is 476 documents, and the 24 large ones bring the number added to
  // 500. Those come last and so are the newest.
  for (let count = LARGE_LECTURES; count < 500; count++)
    addDocument(lectures[count % lectures.length] ?? Buffer.of(), 10);
  const large = await lecturePdf({ pages: 100, megabytes: 10 });
  for (let count = 0; count < LARGE_LECTURES; count++) addDocument(large, 100);
}

/** Older than the others, so that they stay out of view. They share one file. */
async function addHandouts({ database, addDocument }: Store): Promise<void> {
  const handout = database.find('documents', addDocument(await textPdf({}), 1));
  if (!handout) throw new Error('The handout was not stored.');
  const older = { ...handout, title: 'Handout', created_at: '2020-01-01T00:00:00.000Z' };
  database.transaction(() => {
    // From 501 to 4,999 makes 4,499 copies, and with the handout itself 4,500, which turns the 500
    // added before into 5,000. The copies keep its other fields, hence the shared file.
    for (let count = 501; count < 5000; count++)
      database.mutate('documents', { ...older, id: crypto.randomUUID() });
  });
}

/** The program starts at Home; this goes on to the library as soon as it can. Returns clock times. */
async function reachLibrary() {
  const shown = async (selector: string) => {
    while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
  };
  // Clock time, because the result is compared with the program's start, which is taken outside
  // this page; performance.now counts from the page's own start.
  const drawnAt = () => new Promise<number>((resolve) => setTimeout(() => resolve(Date.now())));
  await shown('aside a');
  const clicked = Date.now();
  [...document.querySelectorAll<HTMLElement>('aside a')]
    .find((link) => link.textContent === 'Library')
    ?.click();
  await shown('[data-library-document-card]');
  const cards = await drawnAt();
  // Picked once, when the cards appear: previews that begin below the window's edge aren't waited
  // for.
  const inView = [...document.querySelectorAll('[data-library-preview]')].filter(
    (box) => box.getBoundingClientRect().top < innerHeight,
  );
  while (!inView.every((box) => box.querySelector('[data-drawn]'))) await new Promise(requestAnimationFrame);
  return { clicked, cards, pictures: await drawnAt() };
}

async function timeOfReturn(): Promise<number> {
  const visit = async (name: string, selector: string) => {
    const start = performance.now();
    [...document.querySelectorAll<HTMLElement>('aside a')]
      .find((link) => link.textContent.startsWith(name))
      ?.click();
    do await new Promise(requestAnimationFrame);
    while (!document.querySelector(selector));
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  };
  // Leaves the library first, so that the timed visit has to show it again. The time for Settings
  // is dropped.
  await visit('Settings', '.desktop-settings');
  return visit('Library', '[data-library-document-card]');
}

async function timeToClearSearch(): Promise<number> {
  const shown = async (hasCards: boolean) => {
    do await new Promise(requestAnimationFrame);
    while (!!document.querySelector('[data-library-document-card]') !== hasCards);
    await new Promise((resolve) => setTimeout(resolve));
  };
  document.querySelector<HTMLElement>('input[type="search"]')?.focus();
  // execCommand acts on the focused field and raises input events as typing does, which setting
  // the value wouldn't. The clock starts once the empty result is shown and the text is selected,
  // so it covers the deletion and the cards' return.
  document.execCommand('insertText', false, 'nothing like this');
  await shown(false);
  document.execCommand('selectAll');
  const start = performance.now();
  document.execCommand('delete');
  await shown(true);
  return performance.now() - start;
}

async function lookAtEveryThumbnail(): Promise<void> {
  for (let index = 0; index < 500; index++) {
    // Looked up anew at each check, since a card may not be there yet or may be replaced by a new
    // element as the list scrolls.
    const card = () => document.querySelectorAll('[data-library-document-card]')[index];
    while (!card()?.querySelector('[data-drawn]')) {
      card()?.scrollIntoView({ block: 'nearest' });
      await new Promise(requestAnimationFrame);
    }
  }
}

/** Scrolls for three seconds at two pixels a millisecond, and counts the frames that came late. */
async function lateFramesOfScrolling(): Promise<number> {
  const area = document.querySelector('[data-library-documents]')?.closest('.desktop-page');
  if (!area) throw new Error('The library is not shown.');
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const start = await new Promise(requestAnimationFrame);
  let late = 0;
  for (let last = start; last - start < 3000; ) {
    // The position follows the time passed and not the number of frames: after a late frame the
    // page jumps ahead, so slow drawing doesn't shorten the way.
    area.scrollTop = 2 * (last - start);
    const now = await new Promise(requestAnimationFrame);
    // At 60 frames a second they are 16.7 ms apart, so 25 lies between one interval and two: a gap
    // of 33 ms counts as late. A longer one also counts once.
    if (now - last > 25) late++;
    last = now;
  }
  return late;
}

async function memoryOfBrowser(): Promise<number> {
  return (await browserProcesses(program.userData)).reduce((sum, pid) => sum + megabytesOf(pid), 0);
}

async function medianOf(rounds: number, inPage: () => Promise<number>): Promise<number> {
  const times = [];
  while (times.length < rounds) times.push(await program.inPage(inPage));
  return median(times);
}

/** Seven starts; `afterwards` runs in the last. */
async function measureStarts(afterwards: () => Promise<number>) {
  const starts = [];
  let after = Number.NaN;
  while (starts.length < 7) {
    const { started, end } = program.start();
    starts.push({ started, ...(await until(() => program.inPage(reachLibrary))) });
    // Runs while the seventh program is still open, after its times have been recorded, so it
    // doesn't affect them.
    if (starts.length === 7) after = await afterwards();
    await end();
  }
  // A start at 0 with the click at 600, cards at 700 and pictures at 900 gives 900 for finished,
  // 300 for visit and 200 for thumbnails. Each median is taken for itself, so the three may come
  // from different starts.
  return {
    finished: median(starts.map(({ started, pictures }) => pictures - started)),
    visit: median(starts.map(({ clicked, pictures }) => pictures - clicked)),
    thumbnails: median(starts.map(({ cards, pictures }) => pictures - cards)),
    after,
  };
}

const print = (name: string, value: number, limit: number, unit = 'ms') =>
  printFigure({ name, value, limit, unit });

using program = await openMeasuredProgram();
await changeLibrary(addLectures);

// As on a Mac's display, where a thumbnail has four times the pixels.
const { end } = program.start({ browserFlags: '--force-device-scale-factor=2' });
await until(() => program.inPage(reachLibrary));
/**
 * Taken with the library shown, so the thumbnails already drawn in view belong to the baseline.
 */
const before = await memoryOfBrowser();
await program.inPage(lookAtEveryThumbnail);
print('more memory once all 500 thumbnails have been drawn', (await memoryOfBrowser()) - before, 150, 'MB');
print('going back to the library', await medianOf(5, timeOfReturn), 50);
await end();

const hundreds = await measureStarts(() => program.inPage(lateFramesOfScrolling));
print('start to a library of 500, with the thumbnails in view', hundreds.finished, 1400);
print('from its cards to those thumbnails, of 10 MB lectures', hundreds.thumbnails, 300);
print('late frames while scrolling through it', hundreds.after, 0, '');

await changeLibrary(addHandouts);
const thousands = await measureStarts(() => medianOf(5, timeToClearSearch));
const asFor500 = `a quarter more at most than the ${Math.round(hundreds.visit)} ms for 500`;
// The limit comes from this run's own figure for 500: 200 ms there allows 250 here, on a fast
// machine as on a slow one.
print(`first visit to a library of 5,000: ${asFor500}`, thousands.visit, 1.25 * hundreds.visit);
print('clearing the search there', thousands.after, 60);
