// How the study services and routes answer.
import { codeOf } from '#contracts/failures';
import { toUserMessage } from '#contracts/model-failures';
import type { StudyStreamEvent } from '#contracts/notes';
import { requestContext } from '../local/request-context.ts';

/** The page knows the failure by the code of its cause. */
export const jsonError = (error: string, status: number, cause?: unknown) =>
  Response.json({ error, code: codeOf(cause) }, { status, headers: { 'cache-control': 'no-store' } });

/** What the student reads. A reason that the fallback hides from them goes to the log. */
export function reportFailure(error: unknown, fallback: string): string {
  const message = toUserMessage(error, fallback);
  const isCancelled = requestContext.getStore()?.signal.aborted;
  if (message === fallback && !isCancelled) console.error(fallback, error);
  return message;
}

export interface Writing {
  /** Aborts when nobody reads the text any more. */
  signal?: AbortSignal;
  onDelta?(text: string): void;
}

/** Answers at once, and sends a text as it is written: its pieces, then the result or the failure. */
export function streamReply<Result extends object>(
  request: Request,
  fallback: string,
  write: (writing: Writing) => Promise<Result>,
): Response {
  const cancelled = new AbortController();
  const signal = AbortSignal.any([request.signal, cancelled.signal]);

  async function run(lines: ReadableStreamDefaultController<Uint8Array>) {
    const send = (event: StudyStreamEvent<Result>) => {
      if (!signal.aborted) lines.enqueue(Buffer.from(`${JSON.stringify(event)}\n`));
    };
    try {
      const result = await write({ signal, onDelta: (text) => send({ type: 'delta', text }) });
      send({ type: 'done', ...result });
    } catch (error) {
      if (!signal.aborted)
        send({ type: 'error', error: reportFailure(error, fallback), code: codeOf(error) });
    }
    if (!cancelled.signal.aborted) lines.close();
  }

  const body = new ReadableStream({ start: (lines) => void run(lines), cancel: () => cancelled.abort() });
  return new Response(body, {
    headers: { 'content-type': 'application/x-ndjson; charset=utf-8', 'cache-control': 'no-store' },
  });
}
