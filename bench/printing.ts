// From the page's request for a PDF of study notes to its last byte.
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { HiddenPages } from '../src/main/platform/chromium/hidden-pages.ts';
import { appOrigin } from '../src/main/platform/port.ts';
import { browserProcesses, megabytesOf } from '../test/desktop/processes.ts';
import { openWindow } from '../test/open-window.ts';
import { exportPdf, studyPages } from '../test/study-pages.ts';
import { median, printFigure } from './figure.ts';

await using app = await openWindow({ student: 'new' });
const html = await studyPages(app.page, 10);

async function print(): Promise<number> {
  const { status, milliseconds } = await exportPdf(app.page, { html, orientation: 'portrait' });
  // A failure may come quickly, and must not pass for a fast export.
  if (status !== 200) throw new Error('The export failed.');
  return milliseconds;
}

printFigure({
  name: 'the first export, which starts the printing browser',
  value: await print(),
  unit: 'ms',
});
/**
 * The printing browser has been started by the export above, so these times do not include its
 * start.
 */
const times: number[] = [];
while (times.length < 7) times.push(await print());
printFigure({
  name: '10 A4 pages with formulas, tables and Korean text as a PDF',
  value: median(times),
  limit: 1000,
  unit: 'ms',
});

// With a second of idleness in place of the program's minutes.
const profile = join(app.userData, 'idle');
/**
 * A profile folder of its own lets the processes of this browser be told from those of the
 * program's.
 */
const hidden = new HiddenPages(profile, 1000);
hidden.prepare();
const serve = async () => new Response(html, { headers: { 'content-type': 'text/html' } });
// The printed PDF is dropped. The export is there only to give the browser some work before it
// falls idle.
await hidden.with({ url: `${appOrigin}/`, serve, limitMs: 30_000 }, (page) =>
  page.print({ landscape: false, footer: '' }),
);
// One second of idleness and three more for the processes to end.
await pause(4000);
printFigure({
  name: 'memory that an export or a sync still holds once its hidden browser has been idle',
  value: (await browserProcesses(profile)).reduce((sum, pid) => sum + megabytesOf(pid), 0),
  limit: 0,
  unit: 'MB',
});
await hidden.close();
