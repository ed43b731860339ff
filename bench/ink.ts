// Handwriting with a pen: on an empty slide, on one that is full of it, and while the host is busy.

import { setTimeout as pause } from 'node:timers/promises';
import { browserProcesses } from '../test/desktop/processes.ts';
import { holdNextAnswer } from '../test/model-script.ts';
import { openUnwatchedWindow } from '../test/open-unwatched-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { handwriting } from '../test/pdfs/marks.ts';
import { openStore } from '../test/pdfs/store.ts';
import { percentile, printFigure } from './figure.ts';

/** Opens a lecture, takes the pen and returns where the page lies. */
async function takePen({ id, count }: { id: string; count: number }) {
  history.pushState({}, '', `/study/${id}`);
  const shown = () => document.querySelector('[data-page] canvas');
  while (!shown() || document.querySelectorAll('[data-mark]').length !== count) {
    await new Promise(requestAnimationFrame);
  }
  document.querySelector<HTMLElement>('[data-pdf-dock] [aria-label="Pen"]')?.click();
  const { x, y, width, height } = shown()?.getBoundingClientRect() ?? new DOMRect();
  return { x, y, width, height };
}

/** Until the end of the frame that shows a move. The browser holds each report back until a frame begins. */
interface Latency {
  sinceEvent: number;
  sinceReport: number;
}

/** Of each move of the pen in so many lines. */
function latenciesOf(lines: number): Promise<Latency[]> {
  const times: Latency[] = [];
  const watching = new AbortController();
  const { signal } = watching;
  const afterFrame = (run: () => void) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = run;
      port2.postMessage(null);
    });
  addEventListener(
    'pointermove',
    ({ buttons, timeStamp }) => {
      const receivedAt = performance.now();
      if (!buttons) return;
      afterFrame(() => {
        const shown = performance.now();
        times.push({ sinceEvent: shown - receivedAt, sinceReport: shown - timeStamp });
      });
    },
    { signal, capture: true },
  );
  return new Promise((resolve) => {
    signal.addEventListener('abort', () => resolve(times));
    addEventListener('pointerup', () => --lines || watching.abort(), { signal });
  });
}

const LINES = 6;

await using app = await openUnwatchedWindow(1);

/** Lines of loops from a pen that reports every 8 ms, and is lifted for `rest` ms before each. */
async function write(area: Awaited<ReturnType<typeof takePen>>, rest: number): Promise<Latency[]> {
  const latencies = app.evaluate(latenciesOf, LINES);
  for (let row = 1; row <= LINES; row++) {
    const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', step: number) =>
      app.page.send('Input.dispatchMouseEvent', {
        type,
        x: area.x + (area.width * (10 + step)) / 140 + 8 * Math.cos(step / 2),
        y: area.y + (area.height * row) / (LINES + 1) + 14 * Math.sin(step / 2),
        button: 'left',
        buttons: type === 'mouseReleased' ? 0 : 1,
        clickCount: 1,
        pointerType: 'pen',
        force: 0.5,
      });
    await pause(rest);
    // A pen doesn't wait for the page to take its reports.
    const reports = [send('mousePressed', 0)];
    for (let step = 1; step <= 120; step++) {
      await pause(8);
      reports.push(send('mouseMoved', step));
    }
    await Promise.all([...reports, send('mouseReleased', 120)]);
  }
  return latencies;
}

for (const count of [0, 2000]) {
  const store = openStore(app.userData);
  const id = store.addDocument(await lecturePdf({ pages: 1 }), 1);
  if (count)
    store.database.mutate('annotations', { document_id: id, page_no: 1, strokes: handwriting(count) });
  await store.close();
  const area = await app.evaluate(takePen, { id, count });
  const writing = await write(area, 150);
  const slow = (kind: keyof Latency) =>
    percentile(
      writing.map((latency) => latency[kind]),
      0.95,
    );
  const name = `from pointer event to drawn line with ${count || 'no'} strokes on the page, 95th percentile`;
  printFigure({ name, value: slow('sinceEvent'), limit: 16, unit: 'ms' });
  printFigure({
    name: 'the same from the pen’s report, with the wait for the next frame',
    value: slow('sinceReport'),
    unit: 'ms',
  });
  // After this rest, each line begins just as the page is being saved.
  const saving = Math.max(...(await write(area, 810)).map(({ sinceReport }) => sinceReport));
  printFigure({
    name: 'the longest from the pen’s report while the page is being saved',
    value: saving,
    unit: 'ms',
  });
}

/** A sync with the index behind it, and an exam and a tutor's answer that the model is still writing. */
async function keepHostBusy(documentId: string) {
  const { outside } = app;
  const [course] = outside.lms.courses;
  const pdf = await lecturePdf({ pages: 40, megabytes: 1 });
  for (let week = 1; course && week <= 100; week++) outside.lms.upload(course, `Handout ${week}.pdf`, pdf);
  const held = [holdNextAnswer(outside), holdNextAnswer(outside)];
  await app.evaluate(async (id) => {
    const exam = { title: 'Midterm', documentIds: [id], count: 10, durationMinutes: 30, difficulty: 'mixed' };
    const data = { ...exam, questionTypes: ['multiple_choice'] };
    const question = { question: 'Why?', requestId: crypto.randomUUID(), locale: 'en' } as const;
    void window.mivexLocal.service({ id: 'lib/mock-exams:createMockExam', data, locale: 'en' });
    void window.mivexLocal.tutor({ action: 'ask', scope: { kind: 'document', id }, ...question });
  }, documentId);
  await Promise.all(held.map(({ asked }) => asked));
  await app.evaluate((force) => window.mivexLocal.drelo({ action: 'sync', force }), true);
}

const store = openStore(app.userData);
const id = store.addDocument(await lecturePdf({ pages: 1 }), 1);
await store.close();
const area = await app.evaluate(takePen, { id, count: 0 });
await keepHostBusy(id);
const latencies = (await write(area, 150)).map(({ sinceEvent }) => sinceEvent);
printFigure({
  name: 'from pointer event to drawn line during a sync, an exam and a question, 95th percentile',
  value: percentile(latencies, 0.95),
  limit: 16,
  unit: 'ms',
});

const windowOwn = await browserProcesses(`${app.userData}/window`);
const quitAt = performance.now();
await app.host.tell('quit');
while ((await browserProcesses(app.userData)).some((pid) => !windowOwn.includes(pid))) await pause(20);
printFigure({
  name: 'quitting in the middle of that, until the host and its hidden pages have ended',
  value: performance.now() - quitAt,
  limit: 2000,
  unit: 'ms',
});
