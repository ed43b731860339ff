// The courses' files, in the whole program: a first sync, a pass that finds nothing new, and one very large PDF.
import { setTimeout as pause } from 'node:timers/promises';
import { browserProcesses, megabytesOf } from '../test/desktop/processes.ts';
import { openUnwatchedWindow } from '../test/open-unwatched-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { framesOfScrolling, SCROLLING_SPEED, timeToPicture } from '../test/watch-reading.ts';
import { percentile, printFigure } from './figure.ts';

/** Runs a pass to its end, and returns how long it took. */
async function timeOfPass(): Promise<number> {
  const start = performance.now();
  await new Promise<void>((resolve) => {
    // Subscribed before the pass is requested, so that the change that ends a short pass cannot be
    // missed. A change alone proves nothing: the status is asked after it, and only one that is no
    // longer syncing ends the wait.
    const stop = window.mivexLocal.onDreloChanged(async () => {
      if ((await window.mivexLocal.drelo({ action: 'status' })).syncing) return;
      stop();
      resolve();
    });
    // Not awaited, because the end of the pass is taken from the changes above.
    window.mivexLocal.drelo({ action: 'sync', force: true });
  });
  return performance.now() - start;
}

/** Waits until the library has a document of this title, and returns the address at which it is studied. */
async function addressOf(title: string): Promise<string> {
  // Asks again every 50 ms without a time limit. If several documents have the title, the first in
  // the answer is taken.
  for (;;) {
    const filters = [{ column: 'title', op: 'eq' as const, value: title }];
    const { data } = await window.mivexLocal.query({ table: 'documents', action: 'select', filters });
    const [found] = data as { id: string }[];
    if (found) return `/study/${found.id}`;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

async function download(title: string): Promise<void> {
  // The id comes from the sources that the status lists, so a pass must have found the file before
  // this is called.
  const { sources } = await window.mivexLocal.drelo({ action: 'status' });
  const { id = '', updatedAt = '', sizeBytes } = sources.find((source) => source.title === title) ?? {};
  await window.mivexLocal.drelo({ action: 'download', sourceId: id, updatedAt, sizeBytes });
}

await using app = await openUnwatchedWindow(1);
const { lms } = app.outside;
lms.pageSize = 100;
/**
 * Shares the files evenly and numbers them on from course to course. With 4 courses and 100 files
 * the share is 25, and the second course gets 0 + 1 × 25 + 1 = 26 up to 50. The count must divide
 * evenly, or the names would hold fractions.
 */
const post = (count: number, name: (number: number) => string, bytes: Uint8Array) => {
  for (const [index, course] of lms.courses.entries()) {
    const share = count / lms.courses.length;
    for (let number = 1; number <= share; number++) lms.upload(course, name(index * share + number), bytes);
  }
};

async function measureFirstSync(): Promise<void> {
  post(100, (number) => `Lecture ${number}.pdf`, await lecturePdf({ pages: 40, megabytes: 2 }));
  // This reading is dropped. The one that counts is taken after the pass, and posting the files is
  // not meant to be part of it.
  await app.host.longestBlock();
  const start = performance.now();
  let isSyncing = true;
  // Left running while the lecture is opened and scrolled. The flag falls on failure too, so the
  // loop below ends in either case and the error comes out where the pass is awaited.
  const pass = app.evaluate(timeOfPass, null).finally(() => {
    isSyncing = false;
  });
  // The time returned here is not used: what counts is the whole wait since the sync began,
  // including the search for the document.
  await app.evaluate(timeToPicture, { path: await app.evaluate(addressOf, 'Lecture 1'), page: 1 });
  const firstOpen = performance.now() - start;
  const frames: number[] = [];
  // A round of scrolling that began before the pass ended is counted whole.
  while (isSyncing) frames.push(...(await app.evaluate(framesOfScrolling, SCROLLING_SPEED)));

  const figures: [string, number, number, string][] = [
    ['a first sync of 100 lectures of 40 pages and 2 MB', (await pass) / 1000, 50, 's'],
    ['until the first of them is open for study', firstOpen / 1000, 3, 's'],
    ['the longest block of the host meanwhile', await app.host.longestBlock(), 50, 'ms'],
    ['scrolling it meanwhile, 99th percentile of frames', percentile(frames, 0.99), 17, 'ms'],
  ];
  for (const [name, value, limit, unit] of figures) printFigure({ name, value, limit, unit });
}

async function measureUnchangedPass(): Promise<void> {
  // Together with the 100 lectures of the first sync these make the 300 files in the figure's
  // name.
  post(200, (number) => `exercise-${number}.py`, new TextEncoder().encode('print("Hello")'));
  // This pass takes in the new files, so that the next one finds nothing new. The reading between
  // them is dropped to keep this pass out of the figure.
  await app.evaluate(timeOfPass, null);
  await app.host.longestBlock();
  await app.evaluate(timeOfPass, null);
  const value = await app.host.longestBlock();
  printFigure({ name: 'the longest block in a pass over 300 unchanged files', value, limit: 50, unit: 'ms' });
}

async function memory(): Promise<number> {
  const processes = [Number(app.host.pid), ...(await browserProcesses(`${app.userData}/hidden-pages`))];
  let megabytes = 0;
  for (const pid of processes) {
    try {
      // A reading that is not a number counts as 0, since a single NaN would spoil the sum and the
      // peak taken from it.
      megabytes += megabytesOf(pid) || 0;
    } catch {} // it has just ended
  }
  return megabytes;
}

async function measureLargePdf(): Promise<void> {
  const [course] = lms.courses;
  if (course) lms.upload(course, 'Book.pdf', await lecturePdf({ pages: 250, megabytes: 104 }));
  // The download looks the book up among the known sources, so a pass has to list it first.
  await app.evaluate(timeOfPass, null);
  await pause(6000); // the hidden pages of the earlier work close meanwhile
  const before = await memory();
  let isImporting = true;
  const imported = app.evaluate(download, 'Book.pdf').finally(() => {
    isImporting = false;
  });
  let peak = 0;
  // Samples follow one another without a pause until the import ends, and the highest sum is kept.
  while (isImporting) peak = Math.max(peak, await memory());
  await imported;
  await pause(15_000);

  const name = 'memory of host and hidden pages';
  printFigure({ name: `${name} before a PDF of 100 MiB is imported`, value: before, unit: 'MB' });
  printFigure({ name: `${name} at most, while it is`, value: peak, limit: 900, unit: 'MB' });
  printFigure({ name: `${name} 15 s afterwards`, value: await memory(), unit: 'MB' });
}

// The order matters: the second measurement counts on the files of the first.
await measureFirstSync();
await measureUnchangedPass();
await measureLargePdf();
