import { expect, test } from 'vitest';
import { providerMessages, toUserMessage } from '#contracts/provider-messages';
import { describeActionError } from './errors.ts';

const fromHost = (message: string) => new Error(`Error invoking remote method 'local:service': ${message}`);

test.each([
  [fromHost('Error: Unknown local service'), 'Unknown local service'],
  [fromHost('SqliteError: disk is full'), 'disk is full'],
  [fromHost('Error: Request timed out'), 'Could not connect. Check your internet connection and try again.'],
  [42, 'This action could not finish. Try again.'],
])('%s is shown as “%s”', (failure, shown) => {
  expect(describeActionError(failure)).toBe(shown);
});

test('of a model’s failures, only the fixed texts reach the student', () => {
  const { expired } = providerMessages;
  expect(toUserMessage(fromHost(`Error: ${expired}`), 'other')).toBe(expired);
  expect(toUserMessage(fromHost(`Error: ${expired} Bearer abc`), 'other')).toBe('other');
});
