// A lecture in week 12: 100 slides (10 MB), each with 150 strokes of handwriting.
import { setTimeout as pause } from 'node:timers/promises';
import { openUnwatchedWindow } from '../test/open-unwatched-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { countAsIndexed } from '../test/pdfs/indexed.ts';
import { handwriting } from '../test/pdfs/marks.ts';
import { openStore } from '../test/pdfs/store.ts';
import { timeToPicture } from '../test/watch-reading.ts';
import { median, printFigure } from './figure.ts';

const STROKES = 150;

/** From the header's next "Saving…" to its "Saved to PDF". */
async function timeOfNextSave(): Promise<number> {
  // Of several matching status elements the last in document order is watched. Those without a
  // title do not match.
  const status = [...document.querySelectorAll('[data-pane="document"] [role="status"][title]')].at(-1);
  if (!status) throw new Error('The header has no status.');
  const shown = (words: string) =>
    new Promise<number>((resolve) => {
      // Runs once directly as well as on mutations, because words that are already shown cause no
      // mutation. Resolving again on a later match has no effect.
      const look = () => status.textContent === words && resolve(performance.now());
      new MutationObserver(look).observe(status, { subtree: true, childList: true, characterData: true });
      look();
    });
  // The end is awaited only after "Saving…" has been seen. A "Saved to PDF" left by the save
  // before would otherwise end the measurement at once.
  const start = await shown('Saving…');
  return (await shown('Saved to PDF')) - start;
}

await using app = await openUnwatchedWindow(1);
const store = openStore(app.userData);
const lecture = await lecturePdf({ pages: 100, megabytes: 10 });
const strokes = handwriting(STROKES, { perRow: 15, rowHeight: 54, points: 50 });
const addMarked = () => {
  const document_id = store.addDocument(lecture, 100);
  for (let page_no = 1; page_no <= 100; page_no++)
    store.database.mutate('annotations', { document_id, page_no, strokes });
  return document_id;
};
const unmarked = store.addDocument(lecture, 100);
const marked = addMarked();
/**
 * Seven pairs: the lecture above and six more with marks, each beside an unmarked twin, so that
 * first openings of both kinds can be compared.
 */
const neverOpened = [marked, ...Array.from({ length: 6 }, addMarked)].map((withMarks) => ({
  withMarks,
  without: store.addDocument(lecture, 100),
}));
await countAsIndexed(store);
await store.close();

async function timeToOpen(id: string, marks = 0): Promise<number> {
  await app.evaluate(async (home) => history.pushState({}, '', home), '/courses');
  await pause(700);
  return app.evaluate(timeToPicture, { path: `/study/${id}`, page: 1, marks });
}

async function timeToSaveStroke(row: number): Promise<number> {
  // Not awaited before the mouse events are sent: it would wait for a save that no stroke has
  // caused yet.
  const saved = app.evaluate(timeOfNextSave, null);
  for (const [step, type] of (['mousePressed', 'mouseMoved', 'mouseReleased'] as const).entries()) {
    // One stroke runs through x 400, 440 and 480. Row 0 lies at y 200 and row 8 at y 360, so no
    // stroke covers another.
    const place = { x: 400 + 40 * step, y: 200 + 20 * row };
    const buttons = type === 'mouseReleased' ? 0 : 1;
    await app.page.send('Input.dispatchMouseEvent', {
      type,
      ...place,
      button: 'left',
      buttons,
      clickCount: 1,
    });
  }
  return saved;
}

// The result is dropped, so that the costs of the very first opening fall on none of the compared
// figures.
await timeToOpen(unmarked);
const [unseen, unstamped, stamping]: [number[], number[], number[]] = [[], [], []];
for (const { withMarks, without } of neverOpened) {
  unseen.push(await timeToOpen(without));
  unstamped.push(await timeToOpen(withMarks, STROKES));
  // Watches the lecture that the line before has left open. Waiting for its save also means that
  // the first pair's marked lecture, which is opened again below, has been through one.
  stamping.push(await app.evaluate(timeOfNextSave, null));
}
const [plain, stamped, saves]: [number[], number[], number[]] = [[], [], []];
// The two kinds take turns, so a machine that slows down affects both. The last round leaves the
// marked lecture open, and the strokes below are drawn there.
while (stamped.length < 9) {
  plain.push(await timeToOpen(unmarked));
  stamped.push(await timeToOpen(marked, STROKES));
}
await app.evaluate(async (pen) => document.querySelector<HTMLElement>(pen)?.click(), '[aria-label="Pen"]');
while (saves.length < 9) saves.push(await timeToSaveStroke(saves.length));

const print = (name: string, value: number, limit?: number) =>
  printFigure({ name, value, limit, unit: 'ms' });
print('from opening an unmarked lecture to its first page', median(plain));
// The limit follows the unmarked lecture: if that takes 100 ms, this one may take 130 ms.
print(
  'the same with handwriting on every page, until that is shown too',
  median(stamped),
  1.3 * median(plain),
);
print('from opening an unmarked lecture for the first time to its first page', median(unseen));
print('the same when all pages must be stamped', median(unstamped), 1.3 * median(unseen));
print('that stamping, which goes on behind', median(stamping));
print('one stroke there, from "Saving…" to "Saved"', median(saves), 100);
