import { afterAll, expect, test } from 'vitest';
import { stallNextAnswer } from '../model-script.ts';
import { addLecture } from '../open-lecture.ts';
import { notesOfLecture } from '../open-notes.ts';
import { type OpenWindow, openWindow, shareBrowser } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';

afterAll(shareBrowser());

/** Answers before the page's own listener, which has nothing to save. */
const failNextSaves = ({ page }: OpenWindow, times: number) =>
  page.evaluate((times) => {
    let failures = 0;
    const stop = window.mivex.onBeforeClose(() => {
      if (++failures === times) stop();
      throw new Error('The disk is full.');
    });
  }, times);

test('edits that could not be saved keep the window open until the student gives them up', async () => {
  await using app = await openWindow({ locale: 'ko' });
  await app.page.getByText('자료구조').first().waitFor();
  await app.command('commands');
  const search = app.page.getByRole('dialog').locator('input');
  await search.waitFor();
  await failNextSaves(app, 2);
  const question = app.page.getByRole('dialog', { name: '마지막 편집 내용을 저장하지 못했어요.' });
  const ended = app.close();
  await question.waitFor();
  await app.page.keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });
  await app.page.keyboard.type('hash');
  expect(await search.inputValue()).toBe('hash');

  app.close();
  await question.getByRole('button', { name: '저장하지 않고 닫기' }).click();
  expect(await ended).toBe(0);
});

test('notes that are being written hold the window open until the student gives them up', async () => {
  await using app = await openWindow();
  const notes = await notesOfLecture(app, 'Week 4 - The particle in a box');
  await notes.open();
  const model = stallNextAnswer(app.outside);
  await notes.press('Create summary');
  await model.asked;
  const question = app.page.getByRole('dialog', { name: 'Mivex is still working on what you asked for.' });
  const ended = app.close();
  await question.getByRole('button', { name: 'Keep open' }).click();
  await question.waitFor({ state: 'detached' });

  app.close();
  await question.getByRole('button', { name: 'Close without it' }).click();
  expect(await ended).toBe(0);
});

test('an update restarts the app only once the edits are saved', async () => {
  await using app = await openWindow({ student: 'new', update: { version: '2.0.0', notes: '' } });
  await app.page.evaluate(() => window.mivex.updates.check().then(() => window.mivex.updates.download()));
  await failNextSaves(app, 1);
  expect(await app.page.evaluate(() => window.mivex.updates.restart())).toBe(false);
  expect(app.opened).toEqual([]);

  await app.page.evaluate(() => void window.mivex.updates.restart().catch(() => {}));
  await expect.poll(() => app.opened).toEqual(['Mivex 2.0.0']);
  expect(await app.close()).toBe(0);
});

test('a reload by the browser asks first while ink is unsaved, and no longer once it is saved', async () => {
  await using app = await openWindow();
  const { page } = app;
  const asked: string[] = [];
  page.on('dialog', (question) => {
    asked.push(question.type());
    question.dismiss();
  });
  const lecture = await addLecture(app, await textPdf({ lines: ['Fourier transform'] }));
  await lecture.open();
  await lecture.press('Pen');
  await lecture.pull([50, 120], [200, 120]);
  await page.evaluate(() => location.reload());
  await lecture.saved();
  expect(asked).toEqual(['beforeunload']);

  await page.mouse.up();
  await page.reload();
  await expect.poll(() => lecture.strokes.count()).toBe(1);
  expect(asked).toHaveLength(1);
});

test('a running import keeps the language, and finishes', async () => {
  await using app = await openWindow();
  const { page } = app;
  await app.goto('/library');
  const buffer = Buffer.from(await textPdf({ lines: ['Fourier transform'] }));
  // A slow disk: the file can be read only once a language was chosen.
  await page.evaluate(() => {
    const read = File.prototype.arrayBuffer;
    const chosen = new Promise((resolve) => {
      addEventListener('change', ({ target }) => target instanceof HTMLSelectElement && resolve(null));
    });
    File.prototype.arrayBuffer = function () {
      return chosen.then(() => read.call(this));
    };
  });
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), app.command('import')]);
  await chooser.setFiles({ name: 'Late lecture.pdf', mimeType: 'application/pdf', buffer });
  await app.command('settings');
  const language = page.getByRole('combobox', { name: 'Language' });
  await language.selectOption('한국어');
  await page.getByText('Mivex is still preparing').waitFor();
  await page.getByRole('link', { name: 'Library', exact: true }).click();
  await page.getByRole('link', { name: 'Late lecture' }).waitFor();
  await app.command('settings');
  await language.selectOption('한국어');
  await page.getByRole('link', { name: '라이브러리' }).waitFor();
});
