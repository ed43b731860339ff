import type { StudyStreamEvent } from '#contracts/notes';

/** A failure in the host's own words, unlike a stream that broke off. */
export class NotesStreamError extends Error {}

async function* linesOf(body: ReadableStream<Uint8Array>) {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let unfinished = '';
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      const lines = (unfinished + decoder.decode(chunk.value, { stream: true })).split('\n');
      unfinished = lines.pop() ?? '';
      yield* lines;
    }
    yield unfinished + decoder.decode();
  } finally {
    await reader.cancel().catch(() => {}); // a stream that has failed refuses, and is over anyway
    reader.releaseLock();
  }
}

/** Hands on a study route's text as it is written, and returns the final content. */
export async function readNdjsonStream(
  response: Response,
  fallback: string,
  onDelta: (text: string) => void,
): Promise<string> {
  if (!response.ok) {
    const refusal = await response.json().catch(() => null);
    const message = typeof refusal?.error === 'string' ? refusal.error : fallback;
    throw Object.assign(new NotesStreamError(message), { code: refusal?.code });
  }
  if (!response.body) throw new Error(fallback);
  let content: string | undefined;
  for await (const line of linesOf(response.body)) {
    if (!line.trim()) continue;
    const event: StudyStreamEvent = JSON.parse(line);
    if (event.type === 'delta') onDelta(event.text);
    if (event.type === 'done') content = event.content;
    if (event.type === 'error') throw Object.assign(new NotesStreamError(event.error), { code: event.code });
  }
  if (content === undefined) throw new Error(fallback);
  return content;
}
