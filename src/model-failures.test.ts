import { expect, onTestFinished, test } from 'vitest';
import { mock_exam_err_grade_written } from '#messages/mock-exams';
import { setLocaleSource } from '#messages/text';
import { Failure, fromPlain, toPlain } from './failures.ts';
import { gradingMessage, toUserMessage } from './model-failures.ts';

const expired = new Failure('modelExpired');
const overTheBridge = (error: unknown) => fromPlain(JSON.parse(JSON.stringify(toPlain(error))));

test.each([
  [overTheBridge(expired), expired.message],
  [new Error(`${expired.message} Bearer abc`), 'No notes.'],
  [overTheBridge(new Failure('materialLocked')), 'No notes.'],
  [
    Object.assign(new Error('ENOSPC: write'), { code: 'ENOSPC' }),
    'The disk is full. Free some space and try again.',
  ],
  [new TypeError('fetch failed', { cause: { code: 'ENOTFOUND' } }), new Failure('noConnection').message],
  [42, 'No notes.'],
])('only a failure that is known reaches the student in words of its own: %s', (failure, shown) => {
  expect(toUserMessage(failure, 'No notes.')).toBe(shown);
});

test.each([
  [new Failure('modelExpired'), `Your attempt is saved. ${expired.message}`],
  // The sign-in is refused before any model is asked.
  [
    overTheBridge(new Failure('connectionRefused')),
    `Your attempt is saved. ${new Failure('connectionRefused').message}`,
  ],
  [new Failure('noConnection'), new Failure('gradingOffline').message],
  [new Failure('modelFailed'), mock_exam_err_grade_written()],
  [new Error('A bug'), mock_exam_err_grade_written()],
])('after an exam, "try again" is said only where that can help: %s', (failure, shown) => {
  expect(gradingMessage(failure)).toBe(shown);
});

test('a model’s failure speaks the student’s language', () => {
  setLocaleSource(() => 'ko');
  onTestFinished(() => setLocaleSource(() => 'en'));
  expect(toUserMessage(overTheBridge(expired))).toBe(
    'ChatGPT 연결이 만료되었어요. 설정에서 다시 연결해 주세요.',
  );
});
