import { assert, expect, test } from 'vitest';
import { browserProcesses } from '../desktop/processes.ts';
import { inDatabase } from '../look-inside.ts';
import { holdNextAnswer } from '../model-script.ts';
import { addLecture } from '../open-lecture.ts';
import { openWindow } from '../open-window.ts';
import { lecturePdf, textPdf } from '../pdfs/index.ts';
import { makeExam } from '../practising.ts';

test('while files arrive, an exam is made and the tutor thinks, another account and quitting cost no stroke', async () => {
  await using app = await openWindow();
  const { page, outside } = app;
  const lecture = await addLecture(app, await textPdf({ lines: ['Convolution flips a signal'] }));
  const message = page.getByRole('textbox', { name: 'Message' });
  let strokes = 0;
  async function write(count: number) {
    for (const last = strokes + count; strokes < last; strokes++) {
      await lecture.drag([50, 100 + 8 * strokes], [300, 104 + 8 * strokes]);
    }
  }
  /** Starts an exam and a question, and returns once the model holds both. */
  async function keepModelBusy() {
    const writing = holdNextAnswer(outside);
    const exam = makeExam(app, { lectures: ['Spin'], count: 10 }).catch(() => 'failed');
    await writing.asked;
    const thinking = holdNextAnswer(outside);
    await message.fill('Why the flip?');
    await lecture.press('Send');
    await thinking.asked;
    return { exam };
  }
  async function uploadLectures(name: string) {
    const [signals] = outside.lms.courses;
    assert(signals);
    const pdf = await lecturePdf({ megabytes: 1 });
    for (let week = 1; week <= 6; week++) outside.lms.upload(signals, `${name} ${week}.pdf`, pdf);
    await page.evaluate(() => window.mivexLocal.drelo({ action: 'sync', force: true }));
  }
  const stored = () =>
    inDatabase(app, (database) => ({
      exams: database.rows('mock_exams').map(({ status }) => status),
      questions: database.rows('mock_exam_questions').length,
      turns: database.statement('SELECT id FROM tutor_turns').all().length,
    }));

  await lecture.open();
  await app.command('study-tutor');
  await lecture.press('Pen');
  const { exam } = await keepModelBusy();
  await uploadLectures('Handout');
  await write(5);

  Object.assign(outside.account, { sub: 'haneul', email: 'haneul@tarvel.example' });
  await Promise.all([page.evaluate(() => window.mivex.connect()), write(5)]);
  expect(await exam).toBe('failed');
  await page.getByRole('alert').getByText('Your question is still here').waitFor();
  expect(stored()).toEqual({ exams: ['error'], questions: 0, turns: 0 });

  await keepModelBusy();
  await uploadLectures('Exercise');
  await write(5);
  expect(await app.close()).toBe(0);
  await expect.poll(() => browserProcesses(app.userData)).toEqual([]);
  expect(lecture.inOtherReader().annotations).toHaveLength(1);

  await app.restart();
  await lecture.open();
  await expect.poll(() => lecture.strokes.count()).toBe(strokes);
  expect(await message.inputValue()).toBe('Why the flip?');
  expect(stored()).toEqual({ exams: ['error', 'error'], questions: 0, turns: 0 });
  const arrived = () =>
    inDatabase(app, (database) => database.rows('documents', "WHERE title GLOB '[HE][ax]* [1-6]'").length);
  await expect.poll(arrived).toBe(12);
});
