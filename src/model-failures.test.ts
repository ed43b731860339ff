import { expect, onTestFinished, test } from 'vitest';
import { setLocaleSource } from '#messages/text';
import { Failure, fromPlain, toPlain } from './failures.ts';
import { toUserMessage } from './model-failures.ts';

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

test('a model’s failure speaks the student’s language', () => {
  setLocaleSource(() => 'ko');
  onTestFinished(() => setLocaleSource(() => 'en'));
  expect(toUserMessage(overTheBridge(expired))).toBe(
    'ChatGPT 연결이 만료되었어요. 설정에서 다시 연결해 주세요.',
  );
});
