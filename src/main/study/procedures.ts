// Changes of several rows that must happen all together or not at all.

import type { Row } from '#contracts/tables';
import type { Flashcard } from '#core/schemas/flashcards';
import { QuestionTypeSchema } from '#core/schemas/questions';
import { gradeMockExamAnswer } from '#shared/grading';
import { checked } from '../local/checked.ts';
import type { LocalDatabase } from '../local/database/index.ts';
import { timeLeft } from './exams/time-left.ts';

/** A run that ends by its timer submits a moment after its time is up. */
const GRACE_MS = 5000;

interface Deck {
  documentId: string;
  deckId: string;
  deckTitle: string;
  cards: Flashcard[];
}

/** Returns the stored cards. The row rules refuse a deck that belongs to another lecture. */
export function replaceFlashcardDeckCards(database: LocalDatabase, deck: Deck) {
  const { documentId: document_id, deckId: deck_id, deckTitle: deck_title } = deck;
  const place = { user_id: database.userId, document_id, deck_id, deck_title };
  return database.durably(() => {
    if (!database.find('documents', document_id)) throw new Error('Document not found');
    database
      .statement('DELETE FROM flashcards WHERE document_id = ? AND deck_id = ?')
      .run(document_id, deck_id);
    return deck.cards.map(({ front, back, hint, topic, sourcePage }, position) => {
      const card = { front, back, hint: hint || null, topic, source_page: sourcePage ?? null, position };
      return database.mutate('flashcards', { ...place, ...card });
    });
  });
}

export const questionsOf = (database: LocalDatabase, examId: string) =>
  database.rows('mock_exam_questions', 'WHERE mock_exam_id = ? ORDER BY position', [examId]);

/** By question id. */
export const answersOf = (database: LocalDatabase, runId: string) =>
  new Map(
    database.rows('mock_exam_answers', 'WHERE run_id = ?', [runId]).map((row) => [row.question_id, row]),
  );

export function storeAnswer(database: LocalDatabase, runId: string, questionId: string, response: string) {
  const answer = { run_id: runId, question_id: questionId, user_id: database.userId, response };
  database.durably(() => database.mutate('mock_exam_answers', answer, 'upsert', 'run_id, question_id'));
}

// Plain SQL: the row rules keep everybody else from changing the answers of a submitted run.
function storeGrade(database: LocalDatabase, answerId: string, correct: boolean | null, now: Date) {
  database
    .statement('UPDATE mock_exam_answers SET correct = ?, updated_at = ? WHERE id = ?')
    .run(correct === null ? null : Number(correct), now.toISOString(), answerId);
}

const countCorrect = (database: LocalDatabase, runId: string) =>
  [...answersOf(database, runId).values()].filter(({ correct }) => correct).length;

/** Takes the last responses, and grades those that need no judgement. Returns the run, if there is one. */
export function submitMockExamRun(
  database: LocalDatabase,
  runId: string,
  responses: Record<string, string>,
  now = new Date(),
) {
  return database.durably(() => {
    const run = database.find('mock_exam_runs', runId);
    if (!run || run.status === 'submitted') return run;

    const questions = questionsOf(database, run.mock_exam_id);
    const left = timeLeft(run, now);
    const isInTime = (left ?? 0) >= -GRACE_MS;
    for (const { id } of questions) {
      const response = responses[id];
      if (isInTime && response !== undefined) storeAnswer(database, runId, id, response);
    }

    const answers = answersOf(database, runId);
    const grades = questions.map((question) => {
      const answer = answers.get(question.id);
      const type = checked(QuestionTypeSchema, question.question_type);
      const grade = gradeMockExamAnswer(type, answer?.response ?? '', question.answer);
      if (answer) storeGrade(database, answer.id, grade, now);
      return grade;
    });

    return database.update('mock_exam_runs', runId, {
      status: 'submitted',
      submitted_at: now.toISOString(),
      // By the same clock, which may have been set since the start: together they tell who has ended the run.
      expires_at: left === null ? null : new Date(now.getTime() + left).toISOString(),
      correct_count: countCorrect(database, runId),
      gradable_count: grades.filter((grade) => grade !== null).length,
    });
  });
}

/** The answers of a submitted run that only the model can judge, each with its question. */
export function ungradedAnswersOf(database: LocalDatabase, run: Row<'mock_exam_runs'>) {
  const answers = answersOf(database, run.id);
  return questionsOf(database, run.mock_exam_id).flatMap((question) => {
    const answer = answers.get(question.id);
    return answer?.correct === null ? [{ question, answer }] : [];
  });
}

/** Completes the score of a submitted run, once. `grades` are by question id. */
export function storeWrittenGrades(
  database: LocalDatabase,
  runId: string,
  grades: ReadonlyMap<string, boolean>,
  now = new Date(),
): void {
  database.durably(() => {
    const run = database.find('mock_exam_runs', runId);
    if (run?.status !== 'submitted') throw new Error('The run is not submitted');
    if (run.gradable_count === run.total_count) return;

    for (const { question, answer } of ungradedAnswersOf(database, run)) {
      const correct = grades.get(question.id);
      if (correct === undefined) throw new Error('Incomplete written grades');
      storeGrade(database, answer.id, correct, now);
    }

    const score = { gradable_count: run.total_count, correct_count: countCorrect(database, runId) };
    database.update('mock_exam_runs', runId, score);
  });
}
