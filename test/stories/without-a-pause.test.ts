import { afterAll, expect, test } from 'vitest';
import { inDatabase } from '../look-inside.ts';
import { addLecture } from '../open-lecture.ts';
import { type OpenWindow, openWindow, shareBrowser } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';

afterAll(shareBrowser());

test('who writes on without a pause, or never lifts the pen, finds it after a crash', async () => {
  await using app = await openWindow();
  const lecture = await addLecture(app, await textPdf({ lines: ['Fourier transform'] }));
  await lecture.open();
  await lecture.press('Pen');
  const isStored = (y: number) => lecture.inOtherReader().colourAt(120, 300 - y) === '#003380';
  const rows: number[] = [];
  do {
    const y = 80 + ((rows.length * 10) % 100);
    await lecture.drag([50, y], [200, y]);
    rows.push(y);
  } while (!isStored(80));

  await lecture.drag([50, 220], [200, 220]);
  await lecture.pull([50, 260], [200, 260]);
  await expect.poll(() => isStored(220)).toBe(true);
  for (let x = 50; !isStored(260); x = 250 - x) await lecture.moveTo([x, 260], 8);
  await app.restart({ killed: true });
  await lecture.open();
  await expect.poll(() => lecture.strokes.count()).toBe(rows.length + 2);
});

/** The browser's disk has only what was in its storage before: it writes that now and then. */
async function cutPower(app: OpenWindow, onDisk: Record<string, string>) {
  await app.page.evaluate((items) => {
    localStorage.clear();
    Object.assign(localStorage, items);
  }, onDisk);
  await app.restart({ killed: true });
}

test('a question or form that is typed without a pause outlasts a power cut, and stays away once it was sent', async () => {
  await using app = await openWindow();
  const { page } = app;
  const course = page.getByRole('textbox', { name: 'Course name' });
  const message = page.getByRole('textbox', { name: 'Message' });
  const readStorage = () => page.evaluate(() => ({ ...localStorage }));
  const typeUntilKept = async (word: string) => {
    const isKept = () => inDatabase(app, (database) => database.preference('drafts'))?.includes(word);
    do await page.keyboard.type(word);
    while (!isKept());
  };

  const before = await readStorage();
  await app.goto('/timetable');
  await course.click();
  await typeUntilKept('Optics');
  await app.goto('/assistant');
  await message.click();
  await typeUntilKept('Why?');
  await cutPower(app, before);
  await app.goto('/assistant');
  await expect.poll(() => message.inputValue()).toContain('Why?');
  await app.goto('/timetable');
  await expect.poll(() => course.inputValue()).toContain('Optics');

  await course.fill('Optics'); // on a quick machine, the name has become too long by now
  const halfTyped = await readStorage();
  await course.press('Enter');
  await page.getByText('Added to your timetable').waitFor();
  await cutPower(app, halfTyped);
  await app.goto('/timetable');
  await course.waitFor();
  expect(await course.inputValue()).toBe('');
});
