import { expect, test } from 'vitest';
import { providerMessages, toUserMessage } from './provider-messages.ts';

const { expired } = providerMessages;

test.each([
  [new Error(`Error invoking remote method 'local:service': Error: ${expired}`), expired],
  [expired, expired],
  [new Error(`${expired} `), 'No notes.'],
  [new Error('Unexpected token in "Bearer abc"'), 'No notes.'],
  [
    Object.assign(new Error('ENOSPC: write'), { code: 'ENOSPC' }),
    'The disk is full. Free some space and try again.',
  ],
  [{ message: expired }, 'No notes.'],
])('only a text of our own reaches the student: %s', (failure, shown) => {
  expect(toUserMessage(failure, 'No notes.')).toBe(shown);
});
