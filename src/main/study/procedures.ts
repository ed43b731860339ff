// Changes of several rows that must happen all together or not at all.

import * as z from 'zod/mini';
import { toPlain } from '#contracts/failures';
import { listOf, textOf, trimmedTextOf } from '#contracts/fields';
import type { LocalResult } from '#contracts/local-query';
import { QuestionTypeSchema } from '#core/schemas/questions';
import { gradeMockExamAnswer } from '#shared/grading';
import { checked } from '../local/checked.ts';
import type { LocalDatabase } from '../local/database/index.ts';

/** A run that ends by its timer submits a moment after its time is up. */
const GRACE_MS = 5000;

const filled = z.string().check(z.minLength(1));
const cardInput = z.object({
  front: filled,
  back: filled,
  hint: z.nullable(z.string()),
  topic: z.nullable(z.string()),
  source_page: z.nullable(z.int().check(z.positive())),
  position: z.int().check(z.nonnegative()),
});
const deckInput = z.object({
  p_document_id: z.guid(),
  p_deck_id: z.guid(),
  p_deck_title: trimmedTextOf(1, 80),
  p_cards: listOf(cardInput, 40).check(z.minLength(1)),
});
const runInput = z.object({ p_run_id: z.guid(), p_user_id: z.guid() });
const submitInput = z.extend(runInput, { p_responses: z.record(z.guid(), textOf(0, 10_000)) });
const gradeInput = z.extend(runInput, { p_grades: z.record(z.guid(), z.boolean()) });

function replaceDeckCards(database: LocalDatabase, input: unknown) {
  const { p_document_id, p_deck_id, p_deck_title, p_cards } = checked(deckInput, input);
  if (database.find('documents', p_document_id)?.user_id !== database.userId)
    throw new Error('Document not found');
  database
    .statement('DELETE FROM flashcards WHERE document_id = ? AND deck_id = ?')
    .run(p_document_id, p_deck_id);
  // The row rules refuse a deck that belongs to another lecture.
  const deck = {
    user_id: database.userId,
    document_id: p_document_id,
    deck_id: p_deck_id,
    deck_title: p_deck_title,
  };
  return p_cards.map((card) => database.mutate('flashcards', { ...card, ...deck }));
}

function ownRun(database: LocalDatabase, { p_run_id, p_user_id }: z.infer<typeof runInput>) {
  if (p_user_id !== database.userId) throw new Error('Invalid local profile');
  return database.rows('mock_exam_runs', 'WHERE id = ? AND user_id = ?', [p_run_id, p_user_id])[0];
}

const questionsOf = (database: LocalDatabase, examId: string) =>
  database.rows('mock_exam_questions', 'WHERE mock_exam_id = ?', [examId]);

const answersOf = (database: LocalDatabase, runId: string) =>
  new Map(
    database.rows('mock_exam_answers', 'WHERE run_id = ?', [runId]).map((row) => [row.question_id, row]),
  );

// Plain SQL: the row rules keep everybody else from changing the answers of a submitted run.
function storeGrade(database: LocalDatabase, answerId: string, correct: boolean | null, now: Date) {
  database
    .statement('UPDATE mock_exam_answers SET correct = ?, updated_at = ? WHERE id = ?')
    .run(correct === null ? null : Number(correct), now.toISOString(), answerId);
}

const countCorrect = (database: LocalDatabase, runId: string) =>
  [...answersOf(database, runId).values()].filter(({ correct }) => correct).length;

function submitRun(database: LocalDatabase, input: unknown, now: Date) {
  const request = checked(submitInput, input);
  const run = ownRun(database, request);
  if (!run) return [];
  const { id, mock_exam_id, user_id, expires_at } = run;
  if (run.status === 'submitted') return [{ mock_exam_id, already_submitted: true }];

  const questions = questionsOf(database, mock_exam_id);
  const isInTime = !expires_at || now.getTime() <= Date.parse(expires_at) + GRACE_MS;
  for (const question of questions) {
    const response = request.p_responses[question.id];
    if (!isInTime || response === undefined) continue;
    const answer = { run_id: id, question_id: question.id, user_id, response, correct: null };
    database.mutate('mock_exam_answers', answer, 'upsert', 'run_id, question_id');
  }

  const answers = answersOf(database, id);
  for (const question of questions) {
    const answer = answers.get(question.id);
    if (!answer) continue;
    const type = checked(QuestionTypeSchema, question.question_type);
    storeGrade(database, answer.id, gradeMockExamAnswer(type, answer.response, question.answer), now);
  }

  const closed = {
    id,
    status: 'submitted',
    submitted_at: now.toISOString(),
    correct_count: countCorrect(database, id),
    gradable_count: questions.filter(({ question_type }) => question_type !== 'free_response').length,
  };
  database.mutate('mock_exam_runs', closed, 'upsert');
  return [{ mock_exam_id, already_submitted: false }];
}

function gradeWritten(database: LocalDatabase, input: unknown, now: Date) {
  const request = checked(gradeInput, input);
  const run = ownRun(database, request);
  if (run?.status !== 'submitted') return [];
  if (run.gradable_count === run.total_count) return [{ saved: true }];

  const answers = answersOf(database, run.id);
  for (const question of questionsOf(database, run.mock_exam_id)) {
    const answer = answers.get(question.id);
    if (!answer || question.question_type !== 'free_response') continue;
    const correct = request.p_grades[question.id];
    if (correct === undefined) throw new Error('Incomplete written grades');
    storeGrade(database, answer.id, correct, now);
  }

  const graded = {
    id: run.id,
    gradable_count: run.total_count,
    correct_count: countCorrect(database, run.id),
  };
  database.mutate('mock_exam_runs', graded, 'upsert');
  return [{ saved: true }];
}

const procedures = new Map<string, (database: LocalDatabase, input: unknown, now: Date) => unknown[]>([
  ['replace_flashcard_deck_cards', replaceDeckCards],
  ['submit_mock_exam_run', submitRun],
  ['grade_mock_exam_written', gradeWritten],
]);

export function runRpc(database: LocalDatabase, name: string, input: unknown, now = new Date()): unknown[] {
  const procedure = procedures.get(name);
  if (!procedure) throw new Error('Unknown local transaction');
  return database.durably(() => procedure(database, input, now));
}

/** Runs `action` once the caller has returned, and returns as a query would. */
export function rpcResult<Item>(action: () => Item[]) {
  const answer: Promise<LocalResult<Item[]>> = Promise.resolve()
    .then(action)
    .then(
      (data) => ({ data, error: null }),
      (error: Error) => ({ data: null, error: toPlain(error) }),
    );
  async function maybeSingle(): Promise<LocalResult<Item | null>> {
    const result = await answer;
    return result.error ? result : { data: result.data[0] ?? null, error: null };
  }
  return Object.assign(answer, { maybeSingle });
}
