// Study notes: showing them, asking for them, and printing them.
import { readFileSync } from 'node:fs';
import { PDFDocument } from '@cantoo/pdf-lib';
import { inDatabase, inStore } from '../test/look-inside.ts';
import { notesOfLecture } from '../test/open-notes.ts';
import { openWindow } from '../test/open-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { countAsIndexed } from '../test/pdfs/indexed.ts';
import { eventStream, eventsOf } from '../test/stand-ins/model.ts';
import { median, printFigure, usual } from './figure.ts';

/** 500 characters with four formulas, no two alike. */
const section = (page: number) => `### The spectrum of pulse ${page} [slide ${page}](slide:${page})

A pulse of width $T_{${page}}$ has its first zero at $2\\pi/T_{${page}}$, so halving the pulse doubles the width of its spectrum. [slide ${page}](slide:${page} "text:2")

$$X_{${page}}(j\\omega) = \\int_{-T/2}^{T/2} e^{-j\\omega t}\\,dt = \\frac{2\\sin(\\omega T/2)}{\\omega}$$

- The **magnitude** $|X_{${page}}(j\\omega)|$ says how much of a frequency the signal contains.
- 시간 이동은 **위상만** 바꾸고 크기는 그대로 둔다. A shift in time turns only the phase.`;
/**
 * Pages are numbered from 1, and the number goes into the formulas' indices. Blank lines keep the
 * sections separate blocks of Markdown.
 */
const notesOf = (pages: number) =>
  ['# Summary', ...Array.from({ length: pages }, (_, index) => section(index + 1))].join('\n\n');

// Without a semester, whose files would be read in the background meanwhile.
await using app = await openWindow({ student: 'new' });
const { page } = app;
await page.evaluate(() => window.mivex.connect());
inDatabase(app, (database) =>
  database.update('profiles', database.userId, {
    onboarded_at: new Date().toISOString(),
    tutorial_step: 'completed',
  }),
);

/**
 * Records a trace while the work runs and returns the longest task of the page's main thread in
 * milliseconds. Work that should be measured has to start inside the callback, since the trace is
 * already running then.
 */
async function longestPageTask(work: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser();
  await browser?.startTracing(page, {
    categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'],
  });
  await work();
  const events: { name: string; pid: number; tid: number; dur?: number }[] = JSON.parse(
    String(await browser?.stopTracing()),
  ).traceEvents;
  // Layout happens on a page's main thread, so the first such event tells its process and thread.
  // Without one no task matches, and the result is 0.
  const main = events.find(({ name }) => name === 'Layout');
  const tasks = events.filter(
    ({ name, pid, tid }) => name === 'RunTask' && pid === main?.pid && tid === main.tid,
  );
  // Trace durations are in microseconds: 18,400 becomes 18.4 ms. A task without a duration counts
  // as 0.
  return tasks.reduce((longest, { dur = 0 }) => Math.max(longest, dur), 0) / 1000;
}

const bytes = await lecturePdf({ pages: 100, megabytes: 10 });
const id = await inStore(app, ({ addDocument }) => addDocument(bytes, 100));
await inStore(app, countAsIndexed);
const { open, press } = await notesOfLecture(app, 'Lecture');
/** Not by a locator: its repeated searches of the long notes would be measured too. */
const finished = () =>
  page.evaluate(async () => {
    // Both attributes must be on one element. The search runs once per frame, which adds little to
    // the tasks being measured.
    while (!document.querySelector('[aria-busy="false"][data-scroll-ready="true"]'))
      await new Promise(requestAnimationFrame);
  });
/**
 * The upsert goes by document and style, so storing the same style again replaces its text.
 */
const store = (style: string, content: string) =>
  inDatabase(app, (database) =>
    database.mutate(
      'document_notes',
      { document_id: id, style, content, status: 'done' },
      'upsert',
      'document_id,style',
    ),
  );

const forgetNotes = () => inDatabase(app, (database) => database.db.exec('DELETE FROM document_notes'));

/**
 * Measures two stretches, divided by the moment when the request has arrived in full: first the
 * host preparing and sending the lecture, then the page and the host receiving the notes.
 */
async function timeWriting() {
  forgetNotes();
  await open();
  // The pointer is brought there before the clock starts, so anything the hover sets off is not
  // counted in the request.
  await page.getByRole('button', { name: 'Create summary' }).hover();
  let startWriting = () => {};
  const arrived = new Promise<number>((resolve) =>
    app.outside.answerNext('/responses', async (request) => {
      // Reads the body to its end, so the time reported next is that of the last byte and not of
      // the headers.
      await request.body?.pipeTo(new WritableStream());
      resolve(performance.now());
      // Holds the answer back until the trace is running. The promise's function runs at once, in
      // the same turn as the resolve above, so startWriting is already the real one when the code
      // waiting for the arrival goes on.
      await new Promise<void>((resolve) => {
        startWriting = resolve;
      });
      return eventStream(eventsOf(notesOf(100)), 5);
    }),
  );
  // This reading is dropped, so that opening the notes stays out of the next one.
  await app.longestHostBlock();
  const asked = performance.now();
  await press('Create summary');
  const request = ((await arrived) - asked) / 1000;
  // Read before the answer is let go, which keeps the request's longest block apart from that of
  // the writing.
  const requestBlock = await app.longestHostBlock();
  const task = await longestPageTask(() => {
    startWriting();
    return finished();
  });
  return { request, requestBlock, task, block: await app.longestHostBlock() };
}

// A hiccup of the machine is as long as the longest task, so each is measured several times.
const writings = [await timeWriting(), await timeWriting(), await timeWriting()];
printFigure({
  name: 'a lecture of 100 pages and 10 MB, from "Create summary" to the request’s last byte',
  value: usual(writings, 'request'),
  limit: 6,
  unit: 's',
});
printFigure({
  name: 'the host’s longest block meanwhile',
  value: usual(writings, 'requestBlock'),
  limit: 50,
  unit: 'ms',
});
printFigure({
  name: '50,000 characters with 400 formulas while they are written: the longest task',
  value: usual(writings, 'task'),
  limit: 25,
  unit: 'ms',
});
printFigure({
  name: 'the host’s longest block while they are written, checked and stored',
  value: usual(writings, 'block'),
  limit: 50,
  unit: 'ms',
});

/** With no notes of the style that was read last, the setup card shows; the other style loads when it is chosen. */
async function longestTaskShowing(content: string): Promise<number> {
  forgetNotes();
  await open();
  const byTopic = page.getByRole('button', { name: 'Grouped by topic' });
  // The other style is chosen first, so that the click on this one has something to load. The
  // notes are stored only afterwards: if they were there at the opening, they could be shown
  // before the trace begins.
  await page.getByRole('button', { name: 'Page by page' }).click();
  await byTopic.hover();
  await store('grouped-by-topic', content);
  // The trace covers the click and goes on until the page reports that the notes are complete.
  return longestPageTask(() => byTopic.click().then(finished));
}

const showings: number[] = [];
while (showings.length < 7) showings.push(await longestTaskShowing(notesOf(100)));
printFigure({
  name: 'the same notes when they are stored: the longest task',
  value: median(showings),
  limit: 25,
  unit: 'ms',
});

/** Of many texts that make parsers slow, these cost the most. */
const slowTexts = {
  'a table of 2,000 columns': ['a', '-', ...'bcdefghijk'].map((cell) => `|${cell}`.repeat(2000)).join('\n'),
  '2,500 link definitions': Array.from({ length: 2500 }, (_, n) => `[a${n}]: /u "a${n}"`).join('\n\n'),
  'code of 5,000 lines': `~~~\n${'let a = 1\n'.repeat(5000)}~~~`,
  '25,000 lines of a formula each': '$x$\n'.repeat(25_000),
};
// Each text is measured once, behind a heading. The table has 12 lines of 2,000 cells: the header,
// the line of dashes and ten rows.
for (const [name, text] of Object.entries(slowTexts)) {
  const value = await longestTaskShowing(`# Summary\n\n${text}`);
  printFigure({ name: `${name}: the longest task`, value, limit: 100, unit: 'ms' });
}

// Stored before the restart, so that the notes are already there when the lecture is opened again.
// The restart makes the first round of the loop the first export of a start.
await store('grouped-by-topic', notesOf(38));
await app.restart();
await open();
await finished();
// The student has come for the PDF: nothing waits for the printing browser, which starts when notes are shown.
for (const name of ['the first export of a start', 'the next export']) {
  // Matches only while the button is enabled, so the hover waits until an export is possible, and
  // that wait is not timed.
  const button = page.locator('[aria-label="Save as PDF"][aria-disabled="false"]');
  await button.hover();
  const start = performance.now();
  // The download is listened for before the mouse goes down, or a quick one could be missed. The
  // pointer already rests on the button, so bare mouse events suffice, without the checks that a
  // locator's click makes first.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.mouse.down().then(() => page.mouse.up()),
  ]);
  // Taken before the file is parsed for its page count, which would otherwise be timed too.
  const value = performance.now() - start;
  const pages = (await PDFDocument.load(readFileSync(await download.path()))).getPageCount();
  printFigure({ name: `notes of ${pages} pages as a PDF: ${name}`, value, limit: 1000, unit: 'ms' });
}
