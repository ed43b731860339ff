import { expect, test } from 'vitest';
import { providerMessages, toUserMessage } from './provider-messages.ts';

const { expired } = providerMessages;

test.each([
  [new Error(`Error invoking remote method 'local:service': Error: ${expired}`), expired],
  [expired, expired],
  [new Error(`${expired} `), 'No notes.'],
  [new Error('Unexpected token in "Bearer abc"'), 'No notes.'],
  [{ message: expired }, 'No notes.'],
])('only a provider message reaches the student: %s', (failure, shown) => {
  expect(toUserMessage(failure, 'No notes.')).toBe(shown);
});
