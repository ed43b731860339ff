import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import type { QuestionType } from '#core/schemas/questions';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { replaceFlashcardDeckCards, storeWrittenGrades, submitMockExamRun } from './procedures.ts';

test('replacing a deck starts its review anew; a refused replacement leaves it as it was', () => {
  const { database, user_id, addDocument } = openLocalBackend();
  const [document_id, deck_id] = [addDocument().id, randomUUID()];
  const old = database.mutate('flashcards', {
    user_id,
    document_id,
    deck_id,
    front: 'Old',
    back: 'Card',
    box: 4,
  });
  const card = { front: 'New', back: 'Card', hint: '', topic: 'Heaps', sourcePage: 1 };
  const deck = { documentId: document_id, deckId: deck_id, deckTitle: 'Heaps', cards: [card] };

  for (const [changes, message] of [
    [{ cards: [card, { ...card, back: 'a'.repeat(100_001) }] }, 'back'],
    [{ documentId: randomUUID() }, 'Document not found'],
    [{ documentId: addDocument().id }, 'Deck belongs to another lecture'],
  ] satisfies [object, string][]) {
    expect(() => replaceFlashcardDeckCards(database, { ...deck, ...changes })).toThrow(message);
    expect(database.rows('flashcards')).toEqual([old]);
  }
  const stored = replaceFlashcardDeckCards(database, deck);
  expect(stored).toMatchObject([{ front: 'New', deck_title: 'Heaps', hint: null, box: 1 }]);
  expect(database.rows('flashcards')).toEqual(stored);
});

const expiry = Date.parse('2026-10-20T01:00:00Z');

/** Three choices whose answer is A, and a question to type. The first choice was answered during the run. */
function startRun(typed: QuestionType = 'free_response') {
  const { database, user_id } = openLocalBackend();
  const exam = {
    user_id,
    title: 'Midterm',
    question_count: 4,
    suggested_duration_minutes: 30,
    difficulty: 'easy',
  };
  const mock_exam_id = database.mutate('mock_exams', exam).id;
  const [first = '', second = '', , written = ''] = [
    'multiple_choice',
    'multiple_choice',
    'true_false',
    typed,
  ].map(
    (question_type, position) =>
      database.mutate('mock_exam_questions', {
        user_id,
        mock_exam_id,
        question_type,
        position,
        stem: '?',
        answer: 'A',
      }).id,
  );
  const run_id = database.mutate('mock_exam_runs', {
    user_id,
    mock_exam_id,
    timed: true,
    total_count: 4,
    expires_at: new Date(expiry).toISOString(),
  }).id;
  const answer = (question_id: string) =>
    database.mutate('mock_exam_answers', { user_id, run_id, question_id, response: 'a' });
  answer(first);
  return {
    questions: { first, second, written },
    answer,
    run: () => database.find('mock_exam_runs', run_id),
    grades: () => database.rows('mock_exam_answers', 'ORDER BY rowid').map(({ correct }) => correct),
    submit: (responses: Record<string, string>, late = 0) =>
      submitMockExamRun(database, run_id, responses, new Date(expiry + late)),
    grade: (grades: Record<string, boolean>) =>
      storeWrittenGrades(database, run_id, new Map(Object.entries(grades))),
  };
}

test.each([
  [4000, [false, true, null]],
  [6000, [true]],
])('a run submitted %i ms after its end is graded %j', (late, grades) => {
  const exam = startRun();
  const { first, second, written } = exam.questions;
  exam.submit({ [first]: 'B', [second]: 'A', [written]: 'Because', [randomUUID()]: 'A' }, late);
  expect(exam.grades()).toEqual(grades);
  expect(exam.run()).toMatchObject({ status: 'submitted', correct_count: 1, gradable_count: 3 });
});

test('a submitted run takes no more answers', () => {
  const { submit, answer, grades, questions } = startRun();
  const submitted = submit({});
  expect(submit({ [questions.second]: 'A' }, 1000)).toEqual(submitted);
  expect(() => answer(questions.second)).toThrow('Mock exam run is not active');
  expect(grades()).toEqual([true]);
});

test.each([
  ['the A', null, 3],
  [' a', true, 4],
  [' ', false, 4],
])('a blank filled in with %j is graded %s at first', (response, grade, gradable_count) => {
  const { submit, grades, run, grade: judge, questions } = startRun('fill_blank');
  submit({ [questions.written]: response });
  expect(grades()).toEqual([true, grade]);
  expect(run()).toMatchObject({ correct_count: grade ? 2 : 1, gradable_count });
  judge({ [questions.written]: true });
  expect(run()).toMatchObject({ correct_count: grade === false ? 1 : 2, gradable_count: 4 });
});

test('written answers are graded after submitting, completely and once', () => {
  const { submit, grade, grades, run, questions } = startRun();
  expect(() => grade({})).toThrow('not submitted');
  submit({ [questions.written]: 'Because' });
  expect(() => grade({})).toThrow('Incomplete written grades');
  grade({ [questions.written]: true, [questions.first]: false });
  grade({ [questions.written]: false });
  expect(grades()).toEqual([true, true]);
  expect(run()).toMatchObject({ correct_count: 2, gradable_count: 4 });
});
