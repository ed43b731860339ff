import { expect, test } from 'vitest';
import type { TutorialStep } from '#shared/tutorial';
import { inDatabase } from '../look-inside.ts';
import { addLecture } from '../open-lecture.ts';
import { type OpenWindow, openWindow } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';

const patiently = { timeout: 20_000 };

async function joinTour(app: OpenWindow, step: TutorialStep) {
  const { page } = app;
  inDatabase(app, (database) => database.statement('UPDATE profiles SET tutorial_step = ?').run(step));
  const card = page.locator('[data-mivex-coachmark]');
  const at = (stop: number) =>
    card.getByRole('progressbar', { name: `Tutorial step ${stop} of 16` }).waitFor();
  return {
    card,
    at,
    async leave(stop: number, name = 'Next') {
      await at(stop);
      await card.getByRole('button', { name }).click();
    },
    storedStep: () => inDatabase(app, (database) => database.rows('profiles')[0]?.tutorial_step),
  };
}

test('a new student is led through library and workspace, and all that the tour points at works', async () => {
  await using app = await openWindow();
  const { page } = app;
  const { card, at, leave, storedStep } = await joinTour(app, 'library_intro');
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  await app.goto('/');
  await leave(1, 'Open Calendar');
  for (const stop of [2, 3, 4, 5]) {
    await at(stop);
    await card.and(page.locator(':focus')).press('Enter');
  }
  await leave(6, 'Open Library');

  await at(7);
  await app.command('commands');
  await page.getByRole('dialog').waitFor();
  await card.waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await leave(7);

  await at(8);
  await press('New folder');
  await page.getByLabel('Folder name').click();
  await page.getByLabel('Folder name').fill('읽을거리');
  await card.getByRole('button', { name: 'Next' }).click({ delay: 100 });
  await page.getByRole('main').getByText('읽을거리').waitFor();

  await at(9);
  await page.getByRole('main').getByRole('link', { name: '자료구조' }).click();
  await page.getByRole('heading', { name: '자료구조' }).waitFor();
  await at(9);
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press('Upload')]);
  await chooser.setFiles({
    name: 'Waves.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from(await textPdf({})),
  });
  await at(10);
  await page.getByRole('main').getByRole('link', { name: 'Other' }).click(); // where the upload is filed
  await page.locator('[data-tutorial-target="open-document"]').first().click();
  await leave(11);

  await at(12);
  await press('Zoom in');
  await page.getByRole('button', { name: '110%' }).waitFor();
  await page.getByRole('button', { name: 'Resize panels' }).hover();
  await leave(12);

  await at(13);
  await press('Eraser');
  await page.keyboard.press('t');
  await page.getByRole('button', { name: 'Text', pressed: true }).waitFor();
  await press('Pen');
  await page.locator('[data-pdf-dock]').getByRole('slider').click();
  const drawing = page.getByLabel('Drawing layer');
  await drawing.dragTo(drawing, { sourcePosition: { x: 60, y: 60 }, targetPosition: { x: 200, y: 90 } });
  await drawing.locator('path').waitFor();
  await press('Undo');
  await drawing.locator('path').waitFor({ state: 'detached' });
  await leave(13);

  await at(14);
  await app.command('study-questions');
  await page.getByRole('tab', { name: 'Questions', selected: true }).waitFor();
  await leave(14);
  await at(15);
  await press('Create summary');
  await at(16);
  await page.getByRole('tab', { name: 'Tutor' }).click();
  await leave(16, 'Finish');
  await card.waitFor({ state: 'detached' });
  expect(storedStep()).toBe('completed');
  expect(app.problems).toEqual([]);
});

test('in the smallest window each stop brings its pane, and a target out of sight blocks nothing', async () => {
  await using app = await openWindow({ viewport: { width: 640, height: 560 } });
  const { page } = app;
  const { card, at, leave, storedStep } = await joinTour(app, 'upload_document');
  const lecture = await addLecture(app, await textPdf({}));
  await lecture.open();
  await at(11);
  await app.command('study-tutor');
  for (const stop of [11, 12, 13, 14]) await leave(stop);

  await at(15);
  await app.command('find');
  await card.waitFor({ state: 'detached' });
  await lecture.press('Study panel');
  await leave(15);

  inDatabase(app, ({ db }) =>
    db.exec(
      "CREATE TRIGGER full_disk BEFORE UPDATE ON profiles WHEN NEW.tutorial_step = 'completed' BEGIN SELECT RAISE(ABORT, 'full'); END",
    ),
  );
  await leave(16, 'Finish');
  await page.getByText("Couldn't save your tutorial progress.").first().waitFor();
  await card.press('Escape');
  await expect.poll(storedStep, patiently).toBe('skipped');
});
