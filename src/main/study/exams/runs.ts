// A run is one attempt at an exam. Nothing ends it here when its time is up: the page submits it.
import { gradingMessage } from '#contracts/model-failures';
import type { ServiceAnswer, ServiceData } from '#contracts/services';
import type { Row } from '#contracts/tables';
import * as m from '#messages';
import { timeAfter } from '../../local/time-after.ts';
import type { StudyParts } from '../parts.ts';
import { gradeWrittenAnswers } from '../practice/model-calls.ts';
import { storeAnswer, storeWrittenGrades, submitMockExamRun, ungradedAnswersOf } from '../procedures.ts';
import { reportFailure } from '../replies.ts';
import { recordLlmUsage } from '../usage.ts';
import { timeLeft } from './time-left.ts';
import { latestRunOf, runView } from './views.ts';

export function startMockExam(
  { database }: StudyParts,
  { examId, timed }: ServiceData<'lib/mock-exams:startMockExam'>,
  now = new Date(),
): ServiceAnswer<'lib/mock-exams:startMockExam'> {
  try {
    const exam = database.find('mock_exams', examId);
    if (exam?.status !== 'ready') return { error: m.mock_exam_err_not_ready() };
    const minutes = exam.suggested_duration_minutes;
    const run = database.durably(() =>
      database.mutate('mock_exam_runs', {
        mock_exam_id: examId,
        user_id: database.userId,
        timed,
        duration_minutes: timed ? minutes : null,
        expires_at: timed ? new Date(now.getTime() + minutes * 60_000).toISOString() : null,
        total_count: exam.question_count,
        created_at: timeAfter(latestRunOf(database, exam)?.created_at, now),
      }),
    );
    return { ok: true, run: runView(database, run) };
  } catch (error) {
    return { error: reportFailure(error, m.mock_exam_err_start()) };
  }
}

/** After a restart only the clock tells the end. If it was set since the start, that is another time by now. */
function keepEnd(database: StudyParts['database'], run: Row<'mock_exam_runs'>, end: number) {
  if (Math.abs(Date.parse(run.expires_at ?? '') - end) < 60_000) return;
  database.update('mock_exam_runs', run.id, { expires_at: new Date(end).toISOString() });
}

export function saveMockExamAnswer(
  { database }: StudyParts,
  { runId, questionId, response }: ServiceData<'lib/mock-exams:saveMockExamAnswer'>,
  now = new Date(),
): ServiceAnswer<'lib/mock-exams:saveMockExamAnswer'> {
  try {
    const run = database.find('mock_exam_runs', runId);
    if (run?.status !== 'in_progress') return { error: m.mock_exam_err_inactive() };
    const left = timeLeft(run, now);
    if (left !== null && left <= 0) return { error: m.mock_exam_err_time_up(), expired: true };
    if (database.find('mock_exam_questions', questionId)?.mock_exam_id !== run.mock_exam_id) {
      return { error: m.mock_exam_err_question_not_found() };
    }
    storeAnswer(database, runId, questionId, response);
    if (left !== null) keepEnd(database, run, now.getTime() + left);
    return { ok: true };
  } catch (error) {
    return { error: reportFailure(error, m.mock_exam_err_save_answer()) };
  }
}

export function submitMockExam(
  { database }: StudyParts,
  { runId, responses }: ServiceData<'lib/mock-exams:submitMockExam'>,
): ServiceAnswer<'lib/mock-exams:submitMockExam'> {
  try {
    const run = submitMockExamRun(database, runId, responses);
    return run ? { ok: true, examId: run.mock_exam_id } : { error: m.mock_exam_err_attempt_not_found() };
  } catch (error) {
    return { error: reportFailure(error, m.mock_exam_err_submit()) };
  }
}

/** By question id. An empty answer is wrong without asking the model. */
async function writtenGrades({ database, model }: StudyParts, run: Row<'mock_exam_runs'>) {
  const written = ungradedAnswersOf(database, run).map(({ question, answer: { response } }) => {
    const { id, stem, answer, rationale } = question;
    return { id, stem, answer, rationale, response: response.trim() };
  });
  const allWrong = new Map(written.map(({ id }) => [id, false]));
  const items = written.filter(({ response }) => response);
  if (!items.length) return allWrong;

  const graded = await gradeWrittenAnswers(model, items);
  const use = { documentId: null, feature: 'questions', variant: 'mock_exam_grading' } as const;
  recordLlmUsage(database, { ...use, model: graded.model, ...graded.usage });
  return new Map([...allWrong, ...graded.grades]);
}

export async function gradeMockExamWritten(
  parts: StudyParts,
  { runId }: ServiceData<'lib/mock-exams:gradeMockExamWritten'>,
): Promise<ServiceAnswer<'lib/mock-exams:gradeMockExamWritten'>> {
  const run = parts.database.find('mock_exam_runs', runId);
  if (run?.status !== 'submitted') return { error: m.mock_exam_err_attempt_not_found() };
  if (run.gradable_count === run.total_count) return { ok: true };
  try {
    const grades = await writtenGrades(parts, run);
    const isDeleted = !parts.database.find('mock_exam_runs', runId);
    if (!isDeleted) storeWrittenGrades(parts.database, runId, grades);
    return { ok: true };
  } catch (error) {
    console.error('Could not grade the written answers:', error);
    return { error: gradingMessage(error) };
  }
}
