// Study notes: showing them, asking for them, and printing them.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { until } from '../test/desktop/until.ts';
import { inDatabase, inStore } from '../test/look-inside.ts';
import { notesOfLecture } from '../test/open-notes.ts';
import { openWindow } from '../test/open-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { eventStream, eventsOf } from '../test/stand-ins/model.ts';
import { printFigure } from './figure.ts';

/** 500 characters with four formulas, no two alike. */
const section = (page: number) => `### The spectrum of pulse ${page} [slide ${page}](slide:${page})

A pulse of width $T_{${page}}$ has its first zero at $2\\pi/T_{${page}}$, so halving the pulse doubles the width of its spectrum. [slide ${page}](slide:${page} "text:2")

$$X_{${page}}(j\\omega) = \\int_{-T/2}^{T/2} e^{-j\\omega t}\\,dt = \\frac{2\\sin(\\omega T/2)}{\\omega}$$

- The **magnitude** $|X_{${page}}(j\\omega)|$ says how much of a frequency the signal contains.
- 시간 이동은 **위상만** 바꾸고 크기는 그대로 둔다. A shift in time turns only the phase.`;
const notesOf = (pages: number) =>
  ['# Summary', ...Array.from({ length: pages }, (_, index) => section(index + 1))].join('\n\n');

// The host notes its longest block since the last signal in this file.
const folder = mkdtempSync(join(tmpdir(), 'bench-'));
const watcher = `import { writeFileSync } from 'node:fs'; import { monitorEventLoopDelay } from 'node:perf_hooks';
  const delays = monitorEventLoopDelay({ resolution: 1 }); delays.enable();
  process.on('SIGUSR2', () => { writeFileSync(${JSON.stringify(join(folder, 'block'))}, String(delays.max / 1e6)); delays.reset(); });`;
process.env.NODE_OPTIONS = `--import=data:text/javascript;base64,${Buffer.from(watcher).toString('base64')}`;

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

async function longestHostBlock(): Promise<number> {
  process.kill(Number(app.hostPid()), 'SIGUSR2');
  const block = await until(
    () => Number.parseFloat(readFileSync(join(folder, 'block'), 'utf8')) || Promise.reject(),
  );
  rmSync(join(folder, 'block'));
  return block;
}

async function longestPageTask(work: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser();
  await browser?.startTracing(page, {
    categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'],
  });
  await work();
  const events: { name: string; pid: number; tid: number; dur?: number }[] = JSON.parse(
    String(await browser?.stopTracing()),
  ).traceEvents;
  const main = events.find(({ name }) => name === 'Layout');
  const tasks = events.filter(
    ({ name, pid, tid }) => name === 'RunTask' && pid === main?.pid && tid === main.tid,
  );
  return tasks.reduce((longest, { dur = 0 }) => Math.max(longest, dur), 0) / 1000;
}

const bytes = await lecturePdf({ pages: 100, megabytes: 10 });
const id = await inStore(app, ({ addDocument }) => addDocument(bytes, 100));
const { open, press } = await notesOfLecture(app, 'Lecture');
/** A locator that waits would search the long notes again and again, in tasks of its own. */
const finished = () =>
  page.evaluate(async () => {
    while (!document.querySelector('[aria-busy="false"][data-scroll-ready="true"]'))
      await new Promise(requestAnimationFrame);
  });
const store = (style: string, content: string) =>
  inDatabase(app, (database) =>
    database.mutate(
      'document_notes',
      { document_id: id, style, content, status: 'done' },
      'upsert',
      'document_id,style',
    ),
  );

await open();
await page.getByRole('button', { name: 'Create summary' }).hover();
let startWriting = () => {};
const arrived = new Promise<number>((tell) =>
  app.outside.answerNext('/responses', async (request) => {
    await request.body?.pipeTo(new WritableStream());
    tell(performance.now());
    await new Promise<void>((start) => {
      startWriting = start;
    });
    return eventStream(eventsOf(notesOf(100)), 5);
  }),
);
await longestHostBlock();
const asked = performance.now();
await press('Create summary');
printFigure({
  name: 'a lecture of 100 pages and 10 MB, from "Create summary" to the request’s last byte',
  value: ((await arrived) - asked) / 1000,
  limit: 6,
  unit: 's',
});
printFigure({
  name: 'the host’s longest block meanwhile',
  value: await longestHostBlock(),
  limit: 50,
  unit: 'ms',
});
printFigure({
  name: '50,000 characters with 400 formulas while they are written: the longest task',
  value: await longestPageTask(() => {
    startWriting();
    return finished();
  }),
  limit: 25,
  unit: 'ms',
});

// With no notes of the style that was read last, the setup card shows, and the other style loads when it is chosen.
inDatabase(app, (database) => database.db.exec("UPDATE document_notes SET style = 'grouped-by-topic'"));
await open();
const byTopic = page.getByRole('button', { name: 'Grouped by topic' });
await byTopic.hover();
printFigure({
  name: 'the same notes when they are stored: the longest task',
  value: await longestPageTask(() => byTopic.click().then(finished)),
  limit: 25,
  unit: 'ms',
});

await store('grouped-by-topic', notesOf(38));
await app.restart();
await open();
await finished();
await page.waitForTimeout(2000); // the student looks at the notes, while the printing browser starts
for (const name of ['the first export of a start', 'the next export']) {
  await page.locator('[aria-label="Save as PDF"]').focus();
  const start = performance.now();
  const [download] = await Promise.all([page.waitForEvent('download'), page.keyboard.press('Enter')]);
  const value = performance.now() - start;
  const pages = (await PDFDocument.load(readFileSync(await download.path()))).getPageCount();
  printFigure({ name: `notes of ${pages} pages as a PDF: ${name}`, value, limit: 1000, unit: 'ms' });
}
rmSync(folder, { recursive: true });
