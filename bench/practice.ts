// Reviewing cards, taking an exam, and what it costs to ask for them.
import { randomBytes } from 'node:crypto';
import type { Locator } from 'playwright';
import { button, sidebarLink } from '../test/controls.ts';
import { megabytesOf } from '../test/desktop/processes.ts';
import { inDatabase } from '../test/look-inside.ts';
import { holdNextAnswer } from '../test/model-script.ts';
import { measuredSemester, type OpenWindow, openWindow } from '../test/open-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { openStore } from '../test/pdfs/store.ts';
import { lectureId, makeExam, openTool } from '../test/practising.ts';
import { framesOfScrolling, SCROLLING_SPEED } from '../test/watch-reading.ts';
import { median, percentile, printFigure } from './figure.ts';

const printTime = (name: string, value: number, limit?: number) =>
  printFigure({ name, value, limit, unit: 'ms' });

/** From a key, pressed as a frame begins, until that frame is drawn. In a field the key is typed. */
const timeOfKey = (target: Locator, key: string) =>
  target.evaluate(async (element, key) => {
    // A frame's callbacks run before its layout and painting. The key is handled there, and the
    // timeout below then comes after that work, so the difference includes the drawing.
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    // A keydown made by a script types nothing by itself, so the text is inserted separately.
    // Other elements get the event alone.
    if (element instanceof HTMLTextAreaElement) document.execCommand('insertText', false, key);
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  }, key);

/**
 * Fills in the form but leaves the last click to the returned function, so that a caller can start
 * its clock or hold the answer first. The form is looked up in the whole page, as it need not lie
 * inside the panel.
 */
async function startDeck(panel: Locator): Promise<() => Promise<void>> {
  await button(panel, 'Create your first deck').click();
  await panel.page().getByLabel('Deck name').fill('Deck');
  return () => button(panel.page(), 'Create deck').click();
}

async function measureReview(app: OpenWindow): Promise<void> {
  const panel = await openTool(app, lectureId(app, 'Spin'), 'flashcards');
  await (await startDeck(panel))();
  const review = panel.getByRole('region', { name: 'Deck' });
  const times = [];
  for (let card = 0; card < 20; card++) {
    await timeOfKey(review, ' ');
    // Only this key is timed: the space before it is pressed for the same card, and this one
    // brings the next.
    times.push(await timeOfKey(review, '2'));
  }
  // Proves that the keys have answered 20 cards. Keys that did nothing would otherwise give
  // splendid times.
  await panel.getByText('20 answered').waitFor();
  printTime('from a key to the next card', median(times), 17);
}

/** From the click in the list until the first formula of the paper is drawn. */
async function timeOfOpening({ page }: OpenWindow): Promise<number> {
  await sidebarLink(page, 'My exams').click();
  // Clicks and measures inside the page, so that no message between this process and the browser
  // is counted.
  return page.getByRole('link', { name: 'Midterm exam' }).evaluate(async (link: HTMLElement) => {
    const start = performance.now();
    link.click();
    // At least one frame passes before the first look. The timeout after the loop lets the frame
    // with the formula be drawn.
    do await new Promise(requestAnimationFrame);
    while (!document.querySelector('main section .katex'));
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  });
}

async function measureExam(app: OpenWindow): Promise<void> {
  const { page } = app;
  await app.goto(
    `/mock-exams/${await makeExam(app, { lectures: ['Spin', 'particle', 'oscillator'], count: 30 })}`,
  );
  await button(page, /^Start timed/).click();
  await page.getByRole('timer').waitFor();
  // Leaves the exam, so that the first round opens it anew. Later rounds leave it by going to the
  // list.
  await app.goto('/courses');
  const openings = [];
  for (let round = 0; round < 6; round++) openings.push(await timeOfOpening(app));
  // The first of the six openings also bears the costs of a start. It is printed separately, and
  // the median is that of the other five.
  printTime('an exam of 30 questions with formulas, to its first screen', median(openings.slice(1)), 150);
  printTime('the same for the first since the start', openings[0] ?? 0, 150);

  // Counted from 0, so this is the fifteenth answer field on the page. The last opening has left
  // the exam on screen.
  const field = page.getByPlaceholder('Write your answer…').nth(14);
  await field.click();
  const times = [];
  for (const key of 'The spin is measured along another axis.') times.push(await timeOfKey(field, key));
  printTime('a keystroke in it', median(times), 8);
}

async function measurePictures(app: OpenWindow): Promise<void> {
  const store = openStore(app.userData);
  const lecture = store.addDocument(await lecturePdf({ pages: 100, megabytes: 10 }), 100);
  await store.close();
  const create = await startDeck(await openTool(app, lecture, 'flashcards'));
  // Set up before the click, so that the request meets the hold and the figure can end when it
  // arrives.
  const { asked, release } = holdNextAnswer(app.outside);
  const start = performance.now();
  await create();
  // Not awaited here: the scrolling has to run while the pictures are being made.
  const frames = app.page.evaluate(framesOfScrolling, SCROLLING_SPEED);
  await asked;
  printTime('the pictures of 100 pages, from the click to the request', performance.now() - start, 6000);
  printTime('scrolling meanwhile, 95th percentile of frames', percentile(await frames, 0.95), 17);
  release(); // while a model still writes, the window asks before it closes
  // Waits for the finished deck, so that nothing is being written when the next measurement
  // restarts the program.
  await app.page.getByRole('region', { name: 'Deck' }).waitFor();
}

/** Lectures of 30 MB, which is nearly the most that one request can hold. */
async function measureMemory(app: OpenWindow): Promise<void> {
  // A fresh start keeps what the earlier measurements left in memory out of the peak.
  await app.restart();
  const store = openStore(app.userData);
  // Random bytes do not compress, so the 30 MB stay 30 MB however they are packed.
  const scan = store.database.find('documents', store.addDocument(randomBytes(30e6), 10));
  await store.close();
  if (!scan) throw new Error('The lecture was not stored.');
  const lectures = Array.from({ length: 24 }, (_, index) => `Week 6 - Spin one half (${index})`);
  inDatabase(app, (database) => {
    // Copies the row under a new id and title, which makes 24 lectures although the bytes were
    // added once.
    for (const title of lectures) database.mutate('documents', { ...scan, id: crypto.randomUUID(), title });
  });
  let peak = 0;
  const watching = setInterval(() => {
    peak = Math.max(peak, megabytesOf(app.hostPid() ?? 0));
  }, 50);
  // The timer is cleared after a failure too. Left running, it would keep this process alive.
  await makeExam(app, { lectures, count: 30 }).finally(() => clearInterval(watching));
  printFigure({
    name: 'the host’s memory while an exam over 24 lectures of 30 MB is made',
    value: peak,
    limit: 500,
    unit: 'MB',
  });
}

await using app = await openWindow(measuredSemester);
// One after another in the same window, since two at once would slow each other down.
for (const measure of [measureReview, measureExam, measurePictures, measureMemory]) await measure(app);
