/*
 * Checks that readNdjsonStream puts events together again from a torn stream, and that it tells
 * the host's own failures from a stream that breaks off.
 */
import { expect, test } from 'vitest';
import { NotesStreamError, readNdjsonStream } from './study-stream.ts';

const fallback = 'Could not write the notes.';

/** One byte at a time, so that every line and every Korean letter is torn apart. */
function trickle(...events: object[]): Response {
  // The double line feed leaves an empty line between events, which the reader has to skip. None
  // follows the last event, so that one is complete only when the stream closes.
  const bytes = new TextEncoder().encode(events.map((event) => JSON.stringify(event)).join('\n\n'));
  return new Response(
    new ReadableStream({
      start(stream) {
        for (const byte of bytes) stream.enqueue(Uint8Array.of(byte));
        stream.close();
      },
    }),
  );
}

const delta = (text: string) => ({ type: 'delta', text });

test('the notes arrive piece by piece, and the last line needs no line feed', async () => {
  const pieces: string[] = [];
  const response = trickle(delta('푸리에 '), delta('변환'), { type: 'done', content: '푸리에 변환' });
  expect(await readNdjsonStream(response, fallback, (text) => pieces.push(text))).toBe('푸리에 변환');
  expect(pieces).toEqual(['푸리에 ', '변환']);
});

// The last column tells whether the host reported the failure. The stream that breaks off has no
// done event, and ends in a plain Error.
test.each([
  ['an error event', trickle(delta('a'), { type: 'error', error: 'Declined' }), 'Declined', true],
  ['a refusal', Response.json({ error: 'Connect first' }, { status: 401 }), 'Connect first', true],
  ['a refusal that is no JSON', new Response('<html>', { status: 500 }), fallback, true],
  ['a stream that breaks off', trickle(delta('a')), fallback, false],
])('%s fails the reading', async (_, response, message, isFromHost) => {
  // Turns the rejection into a value, so that both its message and its class can be checked.
  const failure = await readNdjsonStream(response, fallback, () => {}).catch((error) => error);
  expect(failure.message).toBe(message);
  expect(failure instanceof NotesStreamError).toBe(isFromHost);
});
