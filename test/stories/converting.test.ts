import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { menuItem } from '../controls.ts';
import { deckFile, run, textBox } from '../documents/deck.ts';
import { hangingConverter } from '../documents/hanging-converter.ts';
import { handout } from '../documents/hangul.ts';
import { fraction, pageWith, wordFile } from '../documents/word.ts';
import { inDatabase } from '../look-inside.ts';
import { openLibrary } from '../open-library.ts';
import { openWindow } from '../open-window.ts';
import { lookAt } from '../pdfs/other-reader.ts';

const INDEXED_WORDS = `SELECT value FROM local_preferences
  JOIN documents ON key = 'assistant-file:' || id WHERE title = ?`;

test('a deck, a long Word file and a Hangul file open and take marks, and show their originals', async () => {
  await using app = await openWindow();
  const { page } = app;
  const library = await openLibrary(app);
  const chapters = Array.from({ length: 250 }, (_, index) => pageWith(`Page ${index + 1}`));
  const files = {
    'Slides.pptx': await deckFile([{ shapes: textBox(run('정렬')) }]),
    'Report.docx': await wordFile(chapters.join('') + fraction('314', '271')),
    '안내.hwp': handout('범위').exportHwp(),
  };
  await library.pick(files);
  await expect
    .poll(library.titles, { timeout: 80_000 })
    .toEqual(['안내', 'Report · 1–100', 'Report · 101–200', 'Report · 201–250', 'Slides']);

  for (const [title, name] of [
    ['Report · 201–250', 'Report.docx'],
    ['안내', '안내.hwp'],
  ] as const) {
    await library.tile(title).click({ button: 'right' });
    await menuItem(page, /^Show original/).click();
    await expect.poll(() => basename(app.opened.at(-1) ?? '')).toBe(name);
    expect(readFileSync(app.opened.at(-1) ?? '').equals(files[name])).toBe(true);
  }

  for (const [title, words] of [
    ['Slides', ''],
    ['Report · 201–250', 'Page 201'],
    ['안내', '범위'],
  ] as const) {
    const [row] = inDatabase(app, (database) => database.rows('documents', `WHERE title = '${title}'`));
    await app.goto(`/study/${row?.id}`);
    const layer = page.locator('[data-page="1"]').getByLabel('Drawing layer');
    await layer.waitFor();
    await page.getByRole('button', { name: 'Pen', exact: true }).click();
    await layer.dragTo(layer, { sourcePosition: { x: 100, y: 200 }, targetPosition: { x: 200, y: 220 } });
    const stored = () =>
      lookAt(readFileSync(join(app.userData, 'files/documents', String(row?.storage_path))));
    await expect.poll(() => stored().annotations).toHaveLength(1);
    expect(stored().text.trim()).toBe(words);
  }
  // The deck's pages are pictures, but the assistant knows its words.
  await expect
    .poll(() => inDatabase(app, ({ db }) => db.prepare(INDEXED_WORDS).pluck().all('Slides')))
    .toEqual([expect.stringContaining('정렬')]);
  expect(app.problems).toEqual([]);
});

test('a host that is quit or killed during a conversion leaves no process, folder or document', async () => {
  const converter = hangingConverter();
  await using app = await openWindow();
  for (const killed of [true, false]) {
    const library = await openLibrary(app);
    const before = library.storedFiles();
    const bytes = [...(await wordFile(''))];
    // Calls the host directly, since the library's own import would keep the window open.
    await app.page.evaluate((bytes) => {
      const file = { filename: 'Report.docx', bytes: new Uint8Array(bytes), locale: 'en' } as const;
      window.mivexLocal.office({ action: 'import', ...file, courseId: null, folderId: null }).catch(() => {});
    }, bytes);
    const leftovers = await converter.started();
    await app.restart({ killed });
    await expect.poll(leftovers).toEqual([]);
    expect(library.storedFiles()).toEqual(before);
  }
});
