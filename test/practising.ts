import type { ServiceAnswer } from '#contracts/services';
import type { QuestionType } from '#core/schemas/questions';
import { inDatabase } from './look-inside.ts';
import type { OpenWindow } from './open-window.ts';

export function lectureId(app: OpenWindow, words: string): string {
  const documents = inDatabase(app, (database) => database.rows('documents'));
  const lecture = documents.find(({ title }) => title.normalize().includes(words));
  if (!lecture) throw new Error(`No lecture is about "${words}".`);
  return lecture.id;
}

/** Shows a study tool beside a lecture, and waits for the lecture's first page. */
export async function openTool(app: OpenWindow, documentId: string, tool: 'flashcards' | 'questions') {
  await app.goto(`/study/${documentId}`);
  await app.page.locator('[data-page="1"]').waitFor({ state: 'attached' });
  await app.command(`study-${tool}`);
  const panel = app.page.locator(`#study-tabpanel-${tool}`);
  await panel.waitFor();
  return panel;
}

/** Has the stand-in write an exam of 30 minutes, if not told otherwise half of it choices and half written. Returns its id. */
export async function makeExam(
  app: OpenWindow,
  { lectures, ...wishes }: { lectures: string[]; count: number; questionTypes?: QuestionType[] },
) {
  const data = {
    title: 'Midterm exam',
    documentIds: lectures.map((words) => lectureId(app, words)),
    durationMinutes: 30,
    difficulty: 'mixed',
    questionTypes: ['multiple_choice', 'free_response'],
    ...wishes,
  };
  const answer = (await app.page.evaluate(
    (data) => window.mivexLocal.service({ id: 'lib/mock-exams:createMockExam', data, locale: 'en' }),
    data,
  )) as ServiceAnswer<'lib/mock-exams:createMockExam'>;
  if ('error' in answer) throw new Error(answer.error);
  return answer.examId;
}
