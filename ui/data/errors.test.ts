import { expect, onTestFinished, test } from 'vitest';
import { Failure, fromPlain, toPlain } from '#contracts/failures';
import { providerMessages, toUserMessage } from '#contracts/provider-messages';
import { setLocaleSource } from '#messages/text';
import { describeActionError } from './errors.ts';

const fromHost = (message: string) => new Error(`Error invoking remote method 'local:service': ${message}`);
const overTheBridge = (error: unknown) => fromPlain(JSON.parse(JSON.stringify(toPlain(error))));
const noConnection = 'Could not connect. Check your internet connection and try again.';

test.each([
  [fromHost('Error: Unknown local service'), 'Unknown local service'],
  [fromHost('SqliteError: disk is full'), 'disk is full'],
  [new Error('Neural Networks: Invalid folder_id'), 'Neural Networks: Invalid folder_id'],
  [overTheBridge(new TypeError('fetch failed', { cause: { code: 'ENOTFOUND' } })), noConnection],
  [overTheBridge(new DOMException('Too slow', 'TimeoutError')), noConnection],
  [
    overTheBridge(Object.assign(new Error('ENOSPC: write'), { code: 'ENOSPC' })),
    'The disk is full. Free some space and try again.',
  ],
  [
    overTheBridge(new Failure('pdfMissing', { detail: '/a.pdf' })),
    'The PDF is no longer in its folder. Put it back as /a.pdf and try again.',
  ],
  [
    overTheBridge(Object.assign(new Error('EPERM: rename /a -> /b'), { code: 'EPERM' })),
    expect.stringMatching(/^Mivex isn’t allowed/),
  ],
  [
    overTheBridge(Object.assign(new Error('malformed'), { code: 'SQLITE_CORRUPT_INDEX' })),
    expect.stringContaining('is damaged'),
  ],
  [42, 'This action could not finish. Try again.'],
])('%s is shown as “%s”', (failure, shown) => {
  expect(describeActionError(failure)).toEqual(shown);
});

test('a failure that reaches a Korean student in English is translated', () => {
  setLocaleSource(() => 'ko');
  onTestFinished(() => setLocaleSource(() => 'en'));
  const stored = new Failure('materialLocked').message;
  expect(describeActionError(fromHost(stored))).toBe('Drelo에서 잠긴 자료예요.');
});

test('of a model’s failures, only the fixed texts reach the student', () => {
  const { expired } = providerMessages;
  expect(toUserMessage(fromHost(`Error: ${expired}`), 'other')).toBe(expired);
  expect(toUserMessage(fromHost(`Error: ${expired} Bearer abc`), 'other')).toBe('other');
});
