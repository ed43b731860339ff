import type { QuestionType } from '#core/schemas/questions';

/** What one request should hold at most. */
const BATCH = { pages: 90, bytes: 12 * 2 ** 20, questions: 10 };

export interface Batch {
  /** Of its lectures, ascending. */
  indices: number[];
  weight: number;
  count: number;
  types: QuestionType[];
}

/** Shares the lectures, the questions and their types out among requests of about equal weight. */
export function planMockExamBatches(
  sources: { pages: number; bytes: number }[],
  count: number,
  types: QuestionType[],
): Batch[] {
  const weights = sources.map(({ pages, bytes }) => Math.max(pages / BATCH.pages, bytes / BATCH.bytes));
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  const wanted = Math.max(Math.ceil(count / BATCH.questions), Math.ceil(total));
  const length = Math.min(count, sources.length, wanted);
  const room = Math.ceil(sources.length / length);

  const batches = Array.from({ length }, () => ({ indices: [] as number[], weight: 0 }));
  for (const [index, weight] of [...weights.entries()].sort(([, one], [, other]) => other - one)) {
    const lightest = batches
      .filter(({ indices }) => indices.length < room)
      .reduce((best, batch) => (batch.weight < best.weight ? batch : best));
    lightest.indices.push(index);
    lightest.weight += weight;
  }

  // Every lecture gets a question if there are enough. The rest is spread over the batches, the first ones first.
  const coversAll = count >= sources.length;
  const rest = count - (coversAll ? sources.length : length);
  let typesTaken = 0;
  return batches.map(({ indices, weight }, place) => {
    const share = (coversAll ? indices.length : 1) + Math.ceil((rest - place) / length);
    const first = typesTaken % types.length;
    const own = [...types.slice(first), ...types.slice(0, first)].slice(0, share);
    typesTaken += own.length;
    return { indices: indices.sort((one, other) => one - other), weight, count: share, types: own };
  });
}
