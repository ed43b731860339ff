// What a turn tells the student while it works, and what it notes about itself.
import type { AssistantActivityEntry } from '#contracts/assistant';
import { type Locale, text } from '#messages/text';
import type { Round, Turn } from './state.ts';

const checkingReply = text('Checking the reply', '답변을 확인하고 있어요');

export const msSince = (start: number) => Math.round(performance.now() - start);

export function report<Inputs>(
  turn: Turn,
  kind: AssistantActivityEntry['kind'],
  message: (inputs: Inputs, options: { locale: Locale }) => string,
  inputs = {} as Inputs,
): void {
  turn.signal.throwIfAborted();
  turn.activity.push({
    id: String(turn.activity.length + 1),
    kind,
    text: message(inputs, { locale: turn.uiLocale }),
    elapsedMs: msSince(turn.started),
  });
  turn.onActivity?.([...turn.activity]);
}

/** Shows all of the answer so far. */
export function stream(turn: Turn, answer: string): void {
  turn.signal.throwIfAborted();
  if (answer) turn.timing.firstTextMs ??= msSince(turn.started);
  turn.onText?.(answer);
}

/** Shows an answer that is still being written, for as long as it only grows. */
export function publishPreview(turn: Turn, answer: string): void {
  const { preview } = turn;
  if (preview.isRepaired || !turn.onText || answer === preview.shown) return;
  if (answer.startsWith(preview.shown)) {
    preview.shown = answer;
    stream(turn, answer);
  } else stopPreview(turn);
}

export function stopPreview(turn: Turn): void {
  if (turn.preview.isRepaired) return;
  turn.preview.isRepaired = true;
  report(turn, 'revising', checkingReply);
}

/** Runs a tool, and notes how long it took however it ends. */
export async function execute<Result>(
  turn: Turn,
  round: Round,
  tool: string,
  read: () => Result | Promise<Result>,
  cacheHit = false,
): Promise<Result> {
  const start = performance.now();
  try {
    return await read();
  } finally {
    turn.lookups.events.push({ tool, durationMs: msSince(start), cacheHit, round: round.number });
  }
}

/** As `execute`, but takes the stored result if another round or part has used this key before. */
export async function executeOnce<Result>(
  turn: Turn,
  round: Round,
  { tool, cache, key }: { tool: string; cache: Map<string, unknown>; key: string },
  read: () => Result | Promise<Result>,
): Promise<Result> {
  const kept = cache.get(key) as Result | undefined;
  const result = await execute(turn, round, tool, () => kept ?? read(), kept !== undefined);
  cache.set(key, result);
  return result;
}

export function noteToolTime({ timing }: Turn, round: Round): void {
  timing.toolMs = (timing.toolMs ?? 0) + msSince(round.started);
}

export function notePreventedRepeat({ timing }: Turn): void {
  timing.preventedRepeat = (timing.preventedRepeat ?? 0) + 1;
}
