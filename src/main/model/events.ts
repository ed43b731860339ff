// The model API's server-sent events. A member of an unexpected kind counts as absent: it mustn't cost an answer.

import * as z from 'zod';
import { Failure } from '#contracts/failures';
import { providerError } from '#contracts/model-failures';

const frameLimit = 4_000_000;

const maybe = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);
const text = maybe(z.string());
const count = z.number().catch(0);
const failure = maybe(z.object({ code: text }));

const itemSchema = z
  .object({
    type: text,
    role: text,
    channel: text,
    phase: text,
    status: text,
    content: maybe(z.array(z.object({ type: text, text }).catch({}))),
  })
  .catch({});

export const responseSchema = z.object({
  status: text,
  error: failure,
  output: maybe(z.array(itemSchema)),
  usage: maybe(z.object({ input_tokens: count, output_tokens: count })),
});

const eventSchema = z.object({
  type: text,
  output_index: count,
  content_index: count,
  delta: text,
  text,
  item: maybe(itemSchema),
  code: text,
  error: failure,
  response: z.record(z.string(), z.unknown()).catch({}),
});

export type ModelEvent = z.infer<typeof eventSchema>;
export type OutputItem = z.infer<typeof itemSchema>;

/** What to throw when the connection fails: the cancellation, if that was the reason. */
export const connectionFailure = (signal: AbortSignal): unknown =>
  signal.aborted ? signal.reason : new Failure('modelInterrupted');

/** The events of a body as they arrive. However the reading ends, the body is closed. */
export async function* readEvents(body: ReadableStream<Uint8Array>, signal: AbortSignal) {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let frame = '';
  let line = '';
  try {
    for (;;) {
      const { done, value } = await reader.read().catch(() => Promise.reject(connectionFailure(signal)));
      if (done) break;
      const [continued = '', ...begun] = decoder.decode(value, { stream: true }).split('\n');
      line += continued;
      for (const next of begun) {
        if (line === '' || line === '\r') {
          yield* eventIn(frame);
          frame = '';
        } else frame += `${line}\n`;
        line = next;
      }
      if (frame.length + line.length > frameLimit) throw providerError();
    }
    yield* eventIn(frame + line + decoder.decode());
  } finally {
    reader.cancel().catch(() => {});
  }
}

function eventIn(frame: string): ModelEvent[] {
  const data = frame
    .split(/\r?\n/)
    .filter((line) => line.startsWith('data:'))
    .map((line) => line.slice('data:'.length).trimStart())
    .join('\n');
  if (data === '' || data === '[DONE]') return [];
  const { data: event } = eventSchema.safeParse(JSON.parse(data));
  return event ? [event] : [];
}
