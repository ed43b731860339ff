import { expect, onTestFinished, test } from 'vitest';
import { Failure, fromPlain, toPlain } from '#contracts/failures';
import { setLocaleSource } from '#messages/text';
import { describeActionError } from './errors.ts';

const overTheBridge = (error: unknown) => fromPlain(JSON.parse(JSON.stringify(toPlain(error))));
const noConnection = 'Could not connect. Check your internet connection and try again.';

test.each([
  [overTheBridge(new Error('Unknown local service')), 'Unknown local service'],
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

test('a Korean student reads of a failure in Korean', () => {
  setLocaleSource(() => 'ko');
  onTestFinished(() => setLocaleSource(() => 'en'));
  expect(describeActionError(overTheBridge(new Failure('materialLocked')))).toBe('Drelo에서 잠긴 자료예요.');
});
