import { Failure } from '#contracts/failures';
import { providerError, StructuredOutputError } from '#contracts/model-failures';
import { type ModelEvent, type OutputItem, readEvents, responseSchema } from './events.ts';

const answerLimit = 2_000_000;

/** The API tells what a message is for by either of two members. */
type Marked = Pick<OutputItem, 'channel' | 'phase'>;

/** One of the messages that a response writes side by side, as far as it has come. */
interface Output extends Marked {
  refused: boolean;
  parts: Map<number, { text: string; finished: boolean }>;
}

export interface Reading {
  structured: boolean;
  signal: AbortSignal;
  /** The whole answer so far. */
  onText(text: string): void;
  onCompleted(response: Record<string, unknown>, stream: { completedParts: number }): void;
}

const inOrder = <Value>(byIndex: Map<number, Value>) =>
  [...byIndex].sort(([one], [other]) => one - other).map(([, value]) => value);

const isThinking = ({ channel, phase }: Marked) =>
  phase === 'commentary' || channel === 'commentary' || channel === 'analysis';

/** The message meant for the student, among those in which the model thinks aloud. */
function finalOf<Message extends Marked>(messages: Message[]): Message | undefined {
  const spoken = messages.filter((message) => !isThinking(message));
  return (
    spoken.findLast(({ channel, phase }) => phase === 'final_answer' || channel === 'final') ?? spoken.at(-1)
  );
}

function requireWithinLimit(length: number): void {
  if (length > answerLimit) throw new Failure('summaryTooLong');
}

/** Reads a streamed response up to its completion, and returns its text. */
export async function readSummaryStream(body: ReadableStream<Uint8Array>, reading: Reading): Promise<string> {
  const answer = new Answer(reading);
  for await (const event of readEvents(body, reading.signal)) {
    if (event.type === 'response.completed') return answer.complete(event.response);
    answer.take(event);
  }
  throw new Failure('modelInterrupted');
}

/** Plain text is all its pieces in a row, but for the thinking. JSON must come from one message alone, or it wouldn't parse. */
class Answer {
  readonly #reading: Reading;
  readonly #outputs = new Map<number, Output>();
  #text = '';
  #received = 0;

  constructor(reading: Reading) {
    this.#reading = reading;
  }

  take(event: ModelEvent): void {
    const { structured } = this.#reading;
    switch (event.type) {
      case 'response.output_item.added':
        if (event.item?.type !== 'message') return;
        Object.assign(this.#outputOf(event), { channel: event.item.channel, phase: event.item.phase });
        return;
      case 'response.refusal.done':
        this.#outputOf(event).refused = true;
        return;
      case 'response.output_text.delta':
        if (event.delta === undefined) return;
        if (structured) this.#report(this.#write(event, event.delta, false));
        else if (!isThinking(this.#outputOf(event))) this.#report(this.#text + event.delta);
        return;
      case 'response.output_text.done':
        if (structured && event.text !== undefined) this.#report(this.#write(event, event.text, true));
        return;
      case 'error':
      case 'response.failed':
      case 'response.incomplete': {
        const { error } = responseSchema.parse(event.response);
        const code = error?.code ?? event.error?.code ?? event.code;
        if (code === 'context_length_exceeded') throw new Failure('lectureTooLarge');
        throw providerError(undefined, code);
      }
    }
  }

  complete(response: Record<string, unknown>): string {
    const { structured, onCompleted } = this.#reading;
    const { status = 'completed', output = [] } = responseSchema.parse(response);
    if (status !== 'completed') throw providerError();
    const final = output.length > 0 ? listedFinal(output) : this.#streamedFinal();
    if (final.refused) throw new Failure('modelDeclined');
    if (structured) this.#report(final.finished ? final.text : '');
    const parts = [...this.#outputs.values()].flatMap((written) => [...written.parts.values()]);
    onCompleted(response, { completedParts: parts.filter(({ finished }) => finished).length });
    if (this.#text.trim()) return this.#text;
    throw structured ? new StructuredOutputError() : new Failure('modelInterrupted');
  }

  #outputOf({ output_index }: ModelEvent): Output {
    const output = this.#outputs.get(output_index) ?? { refused: false, parts: new Map() };
    this.#outputs.set(output_index, output);
    return output;
  }

  /** Adds to a part, or replaces it by its finished text. Returns the structured text so far. */
  #write(event: ModelEvent, written: string, finished: boolean): string {
    const { parts } = this.#outputOf(event);
    const part = parts.get(event.content_index) ?? { text: '', finished: false };
    if (!part.finished) {
      const text = finished ? written : part.text + written;
      parts.set(event.content_index, { text, finished });
      this.#received += text.length - part.text.length;
      requireWithinLimit(this.#received);
    }
    return this.#streamedFinal().text;
  }

  #streamedFinal() {
    const output = finalOf(inOrder(this.#outputs).filter(({ parts, refused }) => parts.size > 0 || refused));
    const parts = output && !output.refused ? inOrder(output.parts) : [];
    return {
      refused: output?.refused ?? false,
      finished: parts.every(({ finished }) => finished),
      text: parts.map(({ text }) => text).join(''),
    };
  }

  #report(text: string): void {
    requireWithinLimit(text.length);
    this.#text = text;
    this.#reading.onText(text);
  }
}

function listedFinal(output: OutputItem[]) {
  const { status = 'completed', content = [] } =
    finalOf(output.filter(({ type }) => type === 'message')) ?? {};
  const finished = status === 'completed';
  return {
    refused: finished && content.some(({ type }) => type === 'refusal'),
    finished,
    text: content.map(({ type, text = '' }) => (type === 'output_text' ? text : '')).join(''),
  };
}
