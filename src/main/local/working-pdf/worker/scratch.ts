// Memory is slow at its first touch: fresh room for a lecture costs several times as much as reading and hashing it.
import { collectGarbage } from '../../../platform/collect-garbage.ts';

/** More isn't worth holding on to. */
const LARGEST_KEPT = 48 * 2 ** 20;
const STEP = 2 ** 22;
/** For the next lecture of a student who looks through several. */
const KEPT_MS = 10_000;

let kept: Buffer | undefined;
let timer: NodeJS.Timeout | undefined;

function drop(): void {
  kept = undefined;
  collectGarbage();
}

/** Lends `size` bytes of any content. What `work` keeps or returns may point into them only until the next loan. */
export async function withScratch<Result>(size: number, work: (room: Buffer) => Result | Promise<Result>) {
  const room = kept && kept.length >= size ? kept : Buffer.allocUnsafeSlow(Math.ceil(size / STEP) * STEP);
  if (room === kept) kept = undefined;
  try {
    return await work(room.subarray(0, size));
  } finally {
    if (room.length <= LARGEST_KEPT && room.length > (kept?.length ?? 0)) kept = room;
    clearTimeout(timer);
    timer = setTimeout(drop, KEPT_MS).unref();
  }
}
