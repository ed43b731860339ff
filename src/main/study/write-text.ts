import type { GenerationOptions, GenerationResult, Model } from '../model/index.ts';
import type { Writing } from './replies.ts';

/** Has the model write free text, hands on its pieces, and returns the whole, trimmed. */
export async function writeText(model: Model, options: GenerationOptions, { signal, onDelta }: Writing) {
  let result: (GenerationResult & { text: string }) | undefined;
  const { textStream } = model.streamText({
    ...options,
    abortSignal: signal,
    onFinish(finished) {
      result = finished;
    },
  });
  for await (const piece of textStream) onDelta?.(piece);
  signal?.throwIfAborted();
  if (!result) throw new Error('The model’s text ended without a result.');
  return { text: result.text.trim(), usage: result.usage, model: result.response.modelId };
}
