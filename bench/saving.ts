// What it costs to write a mark into a stored PDF.
import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { promisify } from 'node:util';
import { PDFDocument } from '@cantoo/pdf-lib';
import { writeAtomically } from '../src/main/local/atomic.ts';
import { openWindow } from '../test/open-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { appearance, notes, png } from '../test/pdfs/marks.ts';
import { openStore } from '../test/pdfs/store.ts';
import { median, printFigure } from './figure.ts';

/**
 * Holds the store, the copies saved in full and the large PDF, and is removed after both
 * measurements.
 */
const folder = mkdtempSync(join(tmpdir(), 'bench-'));

/** A line of handwriting as the workspace draws it; no two are the same. */
const handwriting = (seed: number) =>
  png(600, 200, (x, y) => [
    20,
    40,
    160,
    Math.max(0, 255 - 80 * Math.abs(y - 100 - 80 * Math.sin(x / 20 + seed))),
  ]);
/**
 * The seed goes into the notes and shifts the wave. The line is opaque at its centre and loses 80
 * of 255 per pixel, so it is gone 4 pixels away. Its centre swings between y 20 and 180, within
 * the picture's 200.
 */
const mark = (seed: number) => ({
  ...notes(String(seed)),
  appearances: [appearance('ink', '', new Uint8Array(handwriting(seed)))],
});

async function saveInFull(path: string, image: Uint8Array) {
  // The library pauses between batches of objects to let other work run. Infinity here and in the
  // save removes those pauses, so the comparison is with its fastest way.
  const document = await PDFDocument.load(readFileSync(path), { parseSpeed: Infinity });
  await document.embedPng(image);
  // Written to another file, so the stored PDF stays as it is and each full save starts from the
  // same bytes.
  writeAtomically(join(folder, 'full.pdf'), await document.save({ objectsPerTick: Infinity }));
}

async function measureSaves() {
  const { pdfs, addDocument, close } = openStore(folder);
  const lecture = await lecturePdf({ pages: 100, megabytes: 10 });
  const id = addDocument(lecture, 100);
  // A save needs the current revision and returns the next one, so the saves form a chain and
  // cannot run side by side.
  let { revision } = await pdfs.execute({ action: 'read', id });
  const [saves, busy, fullSaves]: [number[], number[], number[]] = [[], [], []];
  // All 20 marks are made before the loop begins, which keeps drawing and compressing their
  // pictures out of the times.
  for (const marks of Array.from({ length: 20 }, (_, seed) => mark(seed))) {
    const [start, loop] = [performance.now(), performance.eventLoopUtilization()];
    ({ revision } = await pdfs.execute({ action: 'save', id, revision, page: 50, ...marks }));
    saves.push(performance.now() - start);
    // Given the earlier reading, this returns the difference since then: the milliseconds in which
    // the event loop was working and not waiting. The time above includes the waiting.
    busy.push(performance.eventLoopUtilization(loop).active);
  }
  // A share of the original size: 10 MB that became 10.3 MB give 0.03, printed as 3%.
  const growth = statSync(pdfs.path(id)).size / lecture.length - 1;
  for (const image of [1, 2, 3, 4, 5].map(handwriting)) {
    const start = performance.now();
    await saveInFull(pdfs.path(id), image);
    fullSaves.push(performance.now() - start);
  }
  await close();

  printFigure({
    name: 'one mark on a 10 MB lecture, until it is on disk',
    value: median(saves),
    limit: 60,
    unit: 'ms',
  });
  // If a mark takes 20 ms and a full save 80 ms, this prints 25%.
  printFigure({
    name: `that against the PDF library's full save (${Math.round(median(fullSaves))} ms)`,
    value: (100 * median(saves)) / median(fullSaves),
    limit: 33,
    unit: '%',
  });
  printFigure({ name: "the host's main thread is busy with it", value: median(busy), limit: 5, unit: 'ms' });
  printFigure({ name: 'the file has grown after 20 saves', value: 100 * growth, limit: 5, unit: '%' });
}

/** The most memory that a process holds while the work runs, in megabytes. */
async function peakMemory(pid: number | undefined, work: Promise<unknown>) {
  // The work is already running when it is passed in. Sampling goes on beside it, one call of ps
  // after another, until it settles.
  let peak = 0;
  let isRunning = true;
  const watching = (async () => {
    while (isRunning) {
      const { stdout } = await promisify(execFile)('ps', ['-o', 'rss=', '-p', String(pid)]);
      // The resident size comes in units of 1,024 bytes: 200,000 of them are 204.8 MB.
      peak = Math.max(peak, (Number(stdout) * 1024) / 1e6);
    }
  })();
  // The flag falls on failure too, or the sampling would never end.
  await work.finally(() => {
    isRunning = false;
  });
  // The last sample may still be under way, and it counts towards the peak.
  await watching;
  return peak;
}

async function measureMemory() {
  const path = join(folder, 'large.pdf');
  writeFileSync(path, await lecturePdf({ pages: 100, megabytes: 100 }));
  await using app = await openWindow({ student: 'new' });
  const { database, pdfs, addDocument, close } = openStore(app.userData);
  // A small lecture provides the database row and its id. Its file is then removed, and the large
  // PDF is uploaded to the same place under that id.
  const id = addDocument(await lecturePdf(), 100);
  const stored = `${database.userId}/${id}.pdf`;
  rmSync(pdfs.path(id));
  await close();

  // The input is never attached to the page. It serves to hand over the file by its path, so that
  // the page reads the 100 MB itself and they need not be passed as an argument.
  const input = await app.page.evaluateHandle(() =>
    Object.assign(document.createElement('input'), { type: 'file' }),
  );
  await input.setInputFiles(path);
  // Not awaited, because the host's memory has to be sampled while this runs.
  const work = input.evaluate(
    async (input, { id, path, saves }) => {
      const bytes = new Uint8Array((await input.files?.[0]?.arrayBuffer()) ?? []);
      await window.mivexLocal.files({ bucket: 'documents', action: 'upload', path, bytes });
      let { revision } = await window.mivexLocal.pdf({ action: 'read', id });
      for (const marks of saves) {
        ({ revision } = await window.mivexLocal.pdf({ action: 'save', id, revision, page: 50, ...marks }));
      }
    },
    { id, path: stored, saves: [1, 2, 3, 4, 5].map(mark) },
  );
  const value = await peakMemory(app.hostPid(), work);
  printFigure({
    name: 'the host, while a 100 MB PDF is stored, opened and saved five times',
    value,
    limit: 300,
    unit: 'MB',
  });
}

await measureSaves();
await measureMemory();
rmSync(folder, { recursive: true });
