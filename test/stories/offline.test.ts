import { expect, test } from 'vitest';
import { Failure } from '#contracts/failures';
import { button } from '../controls.ts';
import { inDatabase } from '../look-inside.ts';
import { openWindow } from '../open-window.ts';
import { lectureId, makeExam, openTool } from '../practising.ts';

test('without internet, each study tool names the connection, once, and an exam’s answers are safe', async () => {
  await using app = await openWindow();
  const { page } = app;
  const lecture = lectureId(app, 'Spin');
  const courseId = inDatabase(app, (database) => database.find('documents', lecture)?.course_id);
  const examId = await makeExam(app, { lectures: ['Spin'], count: 10 });
  await app.restart(); // which models there are is forgotten
  app.outside.close();
  const alert = page.getByRole('alert').filter({ visible: true });
  const failsOnce = async (message = new Failure('noConnection').message) => {
    await expect.poll(() => alert.allTextContents()).toEqual([message]);
    await page.evaluate(() => new Promise((drawn) => requestIdleCallback(drawn)));
    expect(await alert.allTextContents()).toEqual([message]);
  };

  const questions = await openTool(app, lecture, 'questions');
  await button(questions, 'Create question set').click();
  await failsOnce();
  await app.command('study-summary');
  await button(page, 'Create summary').click();
  await failsOnce();
  await app.command('study-flashcards');
  await button(page, 'Create your first deck').click();
  await page.getByLabel('Deck name').fill('Spin');
  await page.keyboard.press('Enter');
  await failsOnce();

  await app.goto(`/library?course=${courseId}`);
  await button(page, 'Create class exam').click();
  await page.getByRole('dialog').getByLabel('Exam title').fill('Final');
  await page.keyboard.press('Enter');
  await failsOnce();

  await app.goto(`/mock-exams/${examId}`);
  await button(page, /^Start untimed/).click();
  await page.getByPlaceholder('Write your answer…').first().fill('Half of them');
  await button(page, 'Submit exam').first().click();
  await button(page.getByRole('alertdialog'), 'Submit exam').click();
  await failsOnce(new Failure('gradingOffline').message);
});
