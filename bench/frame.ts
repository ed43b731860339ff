// How quickly the frame stands and changes screens, in a library of 500 documents and 12 courses.
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright';
import { LocalDatabase } from '../src/main/local/database/index.ts';
import { measuredSemester, type OpenWindow, openWindow } from '../test/open-window.ts';
import { median, printFigure } from './figure.ts';

const courseCount = 12;

async function fillLibrary({ page, outside: { lms }, userData }: OpenWindow): Promise<void> {
  const [first] = lms.courses;
  // Fills up with copies of the first course, which share its lists. The id grows with the length
  // and so differs for each copy: with five courses there, the first copy is 90005.
  while (first && lms.courses.length < courseCount) {
    const id = 90_000 + lms.courses.length;
    lms.courses.push({ ...first, record: { ...first.record, id, name: `Seminar ${id}` } });
  }
  const ids = lms.courses.map(({ record }) => record.id);
  await page.evaluate(async (ids) => {
    await window.mivexLocal.drelo({ action: 'connect', token: 'the-token-of-garam' });
    await window.mivexLocal.drelo({ action: 'select', ids });
    await window.mivexLocal.drelo({ action: 'sync' });
  }, ids);

  // Opened after the sync, so that its courses and documents are there to copy.
  const database = new LocalDatabase(userData);
  const courses = database.rows('courses');
  const documents = database.rows('documents');
  const [lecture] = documents;
  if (!lecture) throw new Error('The semester has no lecture to copy.');
  database.transaction(() => {
    // Counts on from the documents there are, up to 500 in total, and deals the copies out to the
    // courses in turn: 100 % 12 is 4, so Lecture 100 goes to the fifth course. The new id makes
    // each copy a row of its own.
    for (let count = documents.length; count < 500; count++) {
      const course_id = courses[count % courseCount]?.id ?? null;
      const copy = { ...(documents[count % documents.length] ?? lecture), id: crypto.randomUUID() };
      database.mutate('documents', { ...copy, title: `Lecture ${count}`, course_id });
    }
  });
  database.close();
}

/** Runs from the page's start, and marks the first frame that lists every course. */
function markFinishedFrame(courses: number): void {
  // Looks again in each frame until the sidebar has all its course links. The mark waits for a
  // timer, so that frame is drawn first. Its startTime counts from the page's own start, so it is
  // already the duration.
  const look = () => {
    if (document.querySelectorAll('[id^="desktop-term-"] a').length < courses) requestAnimationFrame(look);
    else setTimeout(() => performance.mark('frame'));
  };
  look();
}

async function timeOfStart(page: Page): Promise<number> {
  // A reload starts a new document without the marks of the last one, and the init script runs
  // again there.
  await page.reload();
  const marked = await page.waitForFunction(() => performance.getEntriesByName('frame')[0]?.startTime);
  return Number(await marked.jsonValue());
}

/** From the click until the frame with the screen's heading has been drawn. */
function timeOfChange(page: Page, name: string): Promise<number> {
  return page
    .getByRole('complementary')
    .getByRole('link', { name })
    .evaluate(async (link: HTMLElement, name) => {
      const start = performance.now();
      link.click();
      do await new Promise(requestAnimationFrame);
      while (document.querySelector('main h1')?.textContent !== name);
      await new Promise((resolve) => setTimeout(resolve));
      return performance.now() - start;
    }, name);
}

function sizeOfFirstFiles(): number {
  const files = readFileSync('dist/renderer/index.html', 'utf8').match(/\/assets\/[^"]+\.(?:js|css)/g) ?? [];
  // Sums the scripts and styles that the built page names, each compressed alone; dist has to be
  // built beforehand.
  return files.reduce((size, file) => size + gzipSync(readFileSync(`dist/renderer${file}`)).length, 0);
}

await using app = await openWindow(measuredSemester);
await fillLibrary(app);
await app.page.addInitScript(markFinishedFrame, courseCount);

const starts = [];
for (let round = 0; round < 5; round++) starts.push(await timeOfStart(app.page));
printFigure({
  name: 'from the start of the page to the finished sidebar and toolbar',
  value: median(starts),
  limit: 500,
  unit: 'ms',
});

/**
 * The order matters: going round like this, a click leads to another screen than the click before
 * it, so the heading has to change.
 */
const changes: Record<string, number[]> = { Library: [], Settings: [], Home: [] };
for (let round = 0; round < 8; round++) {
  for (const [name, times] of Object.entries(changes)) times.push(await timeOfChange(app.page, name));
}
// Drops the first visit, which may still have to load the screen, and takes the median of the
// other seven, the fourth smallest.
for (const [name, [, ...revisits]] of Object.entries(changes)) {
  printFigure({ name: `going back to ${name}`, value: median(revisits), limit: 50, unit: 'ms' });
}

printFigure({
  name: 'the first script and style, gzipped',
  value: sizeOfFirstFiles() / 1000,
  limit: 250,
  unit: 'KB',
});
