import { mivex } from './bridge.ts';

/** Writes what its owner still holds unsaved, and rejects when it cannot. It may be called while it runs. */
type Flush = () => Promise<void>;

const registered = new Set<Flush>();
const finalFlushes = new Set<Promise<void>>();

const run = async (flush: Flush) => flush();

/** The answered function ends the registration, with one last flush. */
export function registerPendingSave(flush: Flush): () => void {
  registered.add(flush);
  return () => {
    if (!registered.delete(flush)) return;
    const last = run(flush);
    const forget = () => finalFlushes.delete(last);
    finalFlushes.add(last);
    last.then(forget, forget);
  };
}

/** Lets every save end, then rejects if one has failed. */
export async function flushPendingSaves(): Promise<void> {
  const outcomes = await Promise.allSettled([...finalFlushes, ...[...registered].map(run)]);
  const failure = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failure) throw failure.reason;
}

/** Has the window close, and the program restart, only after everything is saved. */
export const saveBeforeClose = () => mivex().onBeforeClose(flushPendingSaves);
