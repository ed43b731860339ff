// Where teachers hide their lists of pages and files, only asking for each of them shows what has changed.
import type { DreloClient } from './client.ts';
import type { PassMemory } from './pass-records.ts';

/** What a pass makes when nobody asked for it and nothing is new: for up to five courses, and for each further one. */
const MAX_REQUESTS = 60;
const MAX_FOR_ANOTHER = 12;
/** What every pass reads of a course, until one has counted it. */
const USUAL_REQUESTS = 8;

const MISSING = 'missing ';

/**
 * What a pass that nobody asked for looks at again, by course: whatever has waited longest in any of them, as far as
 * the requests of the pass go. It has made `made` of them already.
 */
export function longestWaiting(memories: Map<string, PassMemory>, made: number): Map<string, Set<string>> {
  let left = MAX_REQUESTS + MAX_FOR_ANOTHER * Math.max(0, memories.size - 5) - made;
  for (const { requests = USUAL_REQUESTS } of memories.values()) left -= requests;
  // Very long lists leave none. A few more are no burden then.
  const count = left > 0 ? left : memories.size;

  const waiting = [...memories].flatMap(([courseId, { asked, turn }]) =>
    Object.entries(asked).map(([name, last]) => ({ courseId, name, passes: turn - last })),
  );
  waiting.sort((one, other) => other.passes - one.passes);
  // What the student doesn't have yet may have been opened: it needn't wait for the turn of all that they have.
  const missing = waiting.filter(({ name }) => name.startsWith(MISSING)).slice(0, Math.ceil(count / 4));
  const due = [...missing, ...waiting.filter((each) => !missing.includes(each))].slice(0, count);
  const namesIn = (id: string) => due.filter(({ courseId }) => courseId === id).map(({ name }) => name);
  return new Map([...memories.keys()].map((id) => [id, new Set(namesIn(id))]));
}

/** Says of the things in one course whether a pass asks for them again. */
export class Rechecks {
  /** How many it asks for. */
  count = 0;
  /** In which turn each was last asked for. */
  readonly asked: PassMemory['asked'] = {};
  readonly #memory: PassMemory;
  readonly #client: DreloClient;
  readonly #due: Set<string> | undefined;
  readonly #limit: number;

  /** Without `due`, all are. */
  constructor(memory: PassMemory, client: DreloClient, due: Set<string> | undefined) {
    this.#memory = memory;
    this.#client = client;
    this.#due = due;
    // Some take more than one request. Others then wait for the next pass.
    this.#limit = client.requests + (due?.size ?? 0);
  }

  isDue(thing: string, isMissing = false): boolean {
    const name = isMissing ? MISSING + thing : thing;
    const { asked, turn } = this.#memory;
    const isDue = !this.#due || (this.#due.has(name) && this.#client.requests < this.#limit);
    this.asked[name] = isDue ? turn : (asked[name] ?? turn);
    if (isDue) this.count++;
    return isDue;
  }
}
