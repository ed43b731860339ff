import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, expect, test } from 'vitest';
import { browserProcesses } from '../desktop/processes.ts';
import { latch } from '../latch.ts';
import { inDatabase } from '../look-inside.ts';
import { openLibrary } from '../open-library.ts';
import { type OpenWindow, openWindow, shareBrowser } from '../open-window.ts';
import { lecturePdf, textPdf } from '../pdfs/index.ts';
import { lookAt } from '../pdfs/other-reader.ts';
import { brokenOff } from '../stand-ins/index.ts';

afterAll(shareBrowser());

/** The library, and the teacher of "Signals and Systems". */
async function openSignals(app: OpenWindow) {
  const { page, outside } = app;
  const [site] = outside.lms.courses;
  assert(site);
  const library = await openLibrary(app);
  await library.open('Signals and Systems');
  return {
    ...library,
    upload: (name: string, bytes: Uint8Array, more = {}) => outside.lms.upload(site, name, bytes, more),
    sync: () => page.locator('[data-sync-status]:not([data-sync-status=syncing])').click(),
    card: (name: string) => page.locator('[data-library-file-card]').filter({ hasText: name }),
  };
}

test('a lecture that the teacher replaces keeps its handwriting, also when its file is lost', async () => {
  await using app = await openWindow();
  const { page } = app;
  const library = await openSignals(app);
  const layer = page.locator('[data-page="1"]').getByLabel('Drawing layer');
  await library.open('Lectures');
  await library.tile('Week 3 - Convolution').dragTo(library.crumb('Signals and Systems'));
  await library.crumb('Signals and Systems').click();
  await library.arriveAt('Signals and Systems');
  await library.tile('Week 3 - Convolution').click();
  await library.press('Pen');
  await layer.hover({ position: { x: 100, y: 100 } });
  await page.mouse.down();
  await layer.hover({ position: { x: 200, y: 150 } });
  await page.mouse.up();
  await page.getByText('Saved to PDF').waitFor();

  await openSignals(app);
  const [lecture] = inDatabase(app, (database) => database.rows('documents', "WHERE title LIKE 'Week 3%'"));
  const path = join(app.userData, 'files/documents', String(lecture?.storage_path));
  rmSync(path);
  await library.sync();
  await expect.poll(() => lookAt(readFileSync(path)).text).toContain('Convolution');

  library.upload('Week 3 - Convolution.pdf', await textPdf({ lines: ['Corrected'] }));
  await library.sync();
  // Both lie where the student put the first.
  await expect.poll(library.titles).toEqual(['Week 3 - Convolution · revision 2', 'Week 3 - Convolution']);
  // An exam asks about what is taught now, and a question before deleting names what only the old one has.
  await library.press('Create class exam');
  const exam = page.getByRole('dialog', { name: 'Create exam' });
  await exam.getByText('Week 3 - Convolution · revision 2').waitFor();
  expect(await exam.getByText('Week 3 - Convolution', { exact: true }).count()).toBe(0);
  await page.keyboard.press('Escape');
  for (const [title, goes] of [
    ['Week 3 - Convolution', true],
    ['Week 3 - Convolution · revision 2', false],
  ] as const) {
    await library.press(`Select ${title}`);
    await library.press('Delete');
    const question = page.getByRole('alertdialog');
    await question.getByText('permanently removes').waitFor();
    expect(await question.getByText('This goes too: your marks.').count()).toBe(goes ? 1 : 0);
    await page.keyboard.press('Escape');
    await library.press('Clear');
  }
  await page.getByText('Previous versions').click();
  await library.press('Open');
  await page.waitForURL(`**/study/${lecture?.id}`);
  await expect.poll(() => layer.locator('path').count()).toBe(1);
});

test('a lecture that the student deletes stays away after a sync, until they download it again', async () => {
  await using app = await openWindow();
  const { page } = app;
  const library = await openSignals(app);
  await library.open('Lectures');
  const all = await library.titles();
  await library.press('Select Week 3 - Convolution');
  await library.press('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByText('Deleted files').click();
  await library.sync();
  await page.locator('[data-sync-status=synced]').waitFor();
  expect(await library.titles()).not.toContain('Week 3 - Convolution');
  await library.press('Download: Week 3 - Convolution.pdf');
  await expect.poll(library.titles).toEqual(all);
  await page.getByText('Deleted files').waitFor({ state: 'detached' });
  expect(app.problems).toEqual([]);
});

test('files that wait, are locked or have failed say so on their cards, and come when they can', async () => {
  await using app = await openWindow();
  const { page, outside } = app;
  const library = await openSignals(app);
  const { card } = library;
  const pdf = await textPdf({ lines: ['A handout'] });
  const scans = await lecturePdf({ megabytes: 25 * 1.048 });
  const large = library.upload('Week 8 scans.pdf', scans);
  library.upload('Week 9.pdf', pdf, { locked_for_user: true });
  const cut = library.upload('Week 10.pdf', pdf);
  outside.answerNext(`inscloudgate.net/${cut.id}`, brokenOff);
  await library.sync();
  await library.tile('Lectures').getByText('6 documents').click();

  await card('Week 9').getByRole('alert').getByText('This material is locked in Drelo.').waitFor();
  expect(await card('Week 9').getByRole('button').isDisabled()).toBe(true);
  await card('Week 10').getByRole('alert').getByText('Could not reach Drelo.').waitFor();
  await card('Week 8').getByText('Not downloaded · 25 MB').waitFor();
  const arrived = latch();
  outside.answerNext(`inscloudgate.net/${large.id}`, async () => {
    await arrived.opened;
    return new Response(new Uint8Array(scans));
  });
  await library.press('Download: Week 8 scans.pdf');
  await library.crumb('Signals and Systems').click();
  await library.tile('Lectures').click();
  await card('Week 8').getByText('Downloading…').waitFor();
  arrived.open();
  // A pass follows the download.
  for (const title of ['Week 8 scans', 'Week 10']) await library.tile(title).waitFor();

  await library.crumb('Your library').click();
  await page.getByRole('searchbox').fill('보고서');
  await card('한국 현대시')
    .getByRole('button', { name: /^Show original/ })
    .click();
  await expect.poll(() => app.opened.at(-1)).toMatch(/\/기말 보고서 안내와 양식\.docx$/);
  await library.press('Open for study: 기말 보고서 안내와 양식.docx');
  await page.locator('[data-page="1"]').getByText('보고서').first().waitFor({ state: 'attached' });
  expect(app.problems).toEqual([]);
});

test('a host that is killed in the middle of an import leaves no half, and the next start completes the pass', async () => {
  await using app = await openWindow();
  const library = await openSignals(app);
  const directory = inDatabase(app, ({ userId }) => join(app.userData, 'files/documents', userId, 'drelo'));
  const stored = () => readdirSync(directory).length;
  const before = stored();
  library.upload('Book.pdf', await lecturePdf({ pages: 250, megabytes: 8 }));
  await library.sync();
  await expect.poll(stored, { interval: 2 }).toBeGreaterThan(before);
  const hiddenBrowser = () => browserProcesses(join(app.userData, 'hidden-pages'));
  const [started] = await Promise.all([hiddenBrowser(), app.restart({ killed: true })]);

  await openSignals(app);
  await library.open('Other');
  await expect.poll(library.titles).toEqual(['Book · 1–100', 'Book · 101–200', 'Book · 201–250']);
  expect(stored()).toBe(before + 4);
  expect((await hiddenBrowser()).filter((pid) => started.includes(pid))).toEqual([]);
});
