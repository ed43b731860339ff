// From the page's request for a PDF of study notes to its last byte.
import { openWindow } from '../test/open-window.ts';
import { exportPdf, studyPages } from '../test/study-pages.ts';
import { median, printFigure } from './figure.ts';

await using app = await openWindow({ student: 'new' });
const html = await studyPages(app.page, 10);

async function print(): Promise<number> {
  const { status, milliseconds } = await exportPdf(app.page, { html, orientation: 'portrait' });
  if (status !== 200) throw new Error('The export failed.');
  return milliseconds;
}

printFigure({
  name: 'the first export, which starts the printing browser',
  value: await print(),
  unit: 'ms',
});
const times: number[] = [];
while (times.length < 7) times.push(await print());
printFigure({
  name: '10 A4 pages with formulas, tables and Korean text as a PDF',
  value: median(times),
  limit: 1000,
  unit: 'ms',
});
