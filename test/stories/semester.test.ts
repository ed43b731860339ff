import { assert, expect, test } from 'vitest';
import { button, sidebarLink } from '../controls.ts';
import { openLibrary } from '../open-library.ts';
import { notesOfLecture } from '../open-notes.ts';
import { openWindow } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';
import { openTool } from '../practising.ts';

const LECTURE = 'Week 3 - Convolution';
const QUESTION = 'What does the second midterm cover?';

test('a semester, from connecting to a power cut: all of it is there afterwards', async () => {
  await using app = await openWindow({ student: 'new' });
  const { page, outside } = app;
  const go = (name: string) => sidebarLink(page, name).first().click();
  const press = (name: string | RegExp) => button(page, name).click();
  const synced = page.locator('[data-sync-status=synced]');
  const [signals] = outside.lms.courses;
  assert(signals);
  outside.lms.courses.length = 1;

  await page.getByLabel('API token').fill('the-token-of-garam');
  await page.keyboard.press('Enter');
  await press('Continue');
  await press('Connect ChatGPT');
  await press('Open Mivex');
  await press(/^Skip/);

  await go('Settings');
  await page.getByRole('checkbox', { name: 'Automatically check course dates' }).click();
  const midterm = page.getByRole('main').getByText('Second midterm', { exact: true }).first();
  await go('Signals and Systems');
  await page
    .getByRole('navigation', { name: 'Course views' })
    .getByRole('link', { name: 'Overview' })
    .click();
  await midterm.waitFor();

  const lecture = await notesOfLecture(app, LECTURE);
  const strokes = page.locator('[data-page="1"]').getByLabel('Drawing layer').locator('path');
  await lecture.open();
  await press('Pen');
  await lecture.drawOn(1);
  await press('Create summary');
  await lecture.finished();
  const notes = await lecture.stored();
  await app.command('study-flashcards');
  await press('Create your first deck');
  await press('15 cards — Focused');
  await page.getByLabel('Deck name').fill('Key ideas');
  await page.keyboard.press('Enter');
  await press('Show back');
  await press(/^Know/);

  await app.goto(`/library?course=${lecture.document.course_id}`);
  await press('Create class exam');
  await page.getByLabel('Exam title').fill('Rehearsal');
  await page.keyboard.press('Enter');
  await page.getByText('“Rehearsal” is ready in My exams.').waitFor();
  await go('My exams');
  await page.getByRole('link', { name: /Rehearsal/ }).click();
  await press(/^Start timed/);
  await button(page, /^B\. /).first().click();
  await button(page, /^Submit/)
    .first()
    .click();
  await button(page.getByRole('alertdialog'), /^Submit/).click();
  await page.getByText(/automatically graded/).waitFor();

  await go('AI Assistant');
  await page.getByRole('textbox', { name: 'Message' }).fill(QUESTION);
  await press('Send');
  await page.getByText(/^Sources \(/).click();
  await press('Open source: Second midterm: room and topics');
  await page.getByRole('article').getByText('pages 16–41').waitFor();

  await lecture.open();
  await app.command('study-summary');
  await lecture.finished();
  await press('Pen');
  await app.sleep(() => lecture.drawOn(1));
  await page.getByText('Saved to PDF').waitFor();

  outside.lms.upload(signals, `${LECTURE}.pdf`, await textPdf({ lines: ['Corrected'] }));
  const library = await openLibrary(app);
  for (const place of ['Signals and Systems', 'Lectures']) await library.open(place);
  await synced.click();
  await library.tile(`${LECTURE} · revision 2`).waitFor();
  // The sleep cuts whatever is on its way.
  expect(app.problems.filter((problem) => !problem.includes('net::ERR_'))).toEqual([]);

  await app.restart({ killed: true });
  await openLibrary(app);
  for (const place of ['Signals and Systems', 'Lectures']) await library.open(place);
  await library.tile(`${LECTURE} · revision 2`).waitFor();
  const cards = await openTool(app, lecture.document.id, 'flashcards');
  await cards.getByText('14 ready to review').waitFor();
  await expect.poll(() => strokes.count()).toBe(2);
  await app.command('study-summary');
  await lecture.finished();
  expect(await lecture.stored()).toBe(notes);
  await go('My exams');
  await page.getByRole('link', { name: /Rehearsal/ }).click();
  await page.getByText(/automatically graded/).waitFor();
  await go('AI Assistant');
  await page.getByRole('heading', { name: QUESTION }).waitFor();
  await app.goto(`/courses?course=${lecture.document.course_id}`);
  await midterm.waitFor();
}, 300_000);
