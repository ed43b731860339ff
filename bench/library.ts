// The built program in its own window, with 500 of the semester's lectures at the library's top level.
import { readFileSync } from 'node:fs';
import { openMeasuredProgram } from '../test/desktop/measured-program.ts';
import { browserProcesses, megabytesOf } from '../test/desktop/processes.ts';
import { until } from '../test/desktop/until.ts';
import { openStore } from '../test/pdfs/store.ts';
import { median, printFigure } from './figure.ts';

async function fillLibrary(userData: string): Promise<void> {
  const store = openStore(userData);
  const lectures = store.database
    .rows('documents')
    .map(({ id }) => readFileSync(store.pdfs.path(String(id))));
  for (let count = 0; count < 500; count++)
    store.addDocument(lectures[count % lectures.length] ?? Buffer.of(), 10);
  await store.close();
}

/** The program starts at Home; this goes on to the library as soon as it can. Returns clock times. */
async function reachLibrary() {
  const shown = async (selector: string) => {
    while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
  };
  const drawnAt = () => new Promise<number>((drawn) => setTimeout(() => drawn(Date.now())));
  await shown('aside a');
  [...document.querySelectorAll<HTMLElement>('aside a')]
    .find((link) => link.textContent === 'Library')
    ?.click();
  await shown('[data-library-document-card]:nth-child(500)');
  const cards = await drawnAt();
  const inView = [...document.querySelectorAll('[data-library-preview]')].filter(
    (box) => box.getBoundingClientRect().top < innerHeight,
  );
  while (!inView.every((box) => box.querySelector('[data-drawn]'))) await new Promise(requestAnimationFrame);
  return { cards, pictures: await drawnAt() };
}

async function timeOfReturn(): Promise<number> {
  const visit = async (name: string, selector: string) => {
    const start = performance.now();
    [...document.querySelectorAll<HTMLElement>('aside a')]
      .find((link) => link.textContent.startsWith(name))
      ?.click();
    do await new Promise(requestAnimationFrame);
    while (!document.querySelector(selector));
    await new Promise((drawn) => setTimeout(drawn));
    return performance.now() - start;
  };
  await visit('Settings', '.desktop-settings');
  return visit('Library', '[data-library-document-card]');
}

async function lookAtEveryThumbnail(): Promise<void> {
  for (const card of document.querySelectorAll('[data-library-document-card]')) {
    card.scrollIntoView({ block: 'nearest' });
    do await new Promise(requestAnimationFrame);
    while (!card.querySelector('[data-drawn]'));
  }
}

async function memoryOfBrowser(userData: string): Promise<number> {
  return (await browserProcesses(userData)).reduce((sum, pid) => sum + megabytesOf(pid), 0);
}

using program = await openMeasuredProgram();
await fillLibrary(program.userData);

const starts = [];
while (starts.length < 3) {
  const { started, end } = program.start();
  const { cards, pictures } = await until(() => program.inPage(reachLibrary));
  starts.push({ cards: cards - started, pictures: pictures - started });
  await end();
}

// As on a Mac's display, where a thumbnail has four times the pixels.
const { end } = program.start({ browserFlags: '--force-device-scale-factor=2' });
await until(() => program.inPage(reachLibrary));
const before = await memoryOfBrowser(program.userData);
await program.inPage(lookAtEveryThumbnail);
const memory = (await memoryOfBrowser(program.userData)) - before;
const returns = [];
while (returns.length < 5) returns.push(await program.inPage(timeOfReturn));
await end();

const figures: [string, number, number | undefined, string][] = [
  ['start to the finished library: all 500 cards', median(starts.map(({ cards }) => cards)), 1400, 'ms'],
  [
    'start to the last of its thumbnails in view',
    median(starts.map(({ pictures }) => pictures)),
    undefined,
    'ms',
  ],
  ['going back to it', median(returns), 50, 'ms'],
  ['more memory once all its thumbnails have been seen', memory, 150, 'MB'],
];
for (const [name, value, limit, unit] of figures) printFigure({ name, value, limit, unit });
