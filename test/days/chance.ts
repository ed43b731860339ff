/** The same for the same seed. */
export interface Chance {
  /** From 0 to below 1. */
  next(): number;
  is(likelihood: number): boolean;
  below(limit: number): number;
  pick<Item>(items: readonly Item[]): Item;
}

export function chanceOf(seed: number): Chance {
  let state = seed;
  function next() {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }
  const below = (limit: number) => Math.floor(next() * limit);
  return {
    next,
    below,
    is: (likelihood) => next() < likelihood,
    pick: (items) => items[below(items.length)] as (typeof items)[number],
  };
}
