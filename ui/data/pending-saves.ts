import { mivex } from './bridge.ts';

/** Writes what its owner still holds unsaved, and rejects when it cannot. It may be called while it runs. */
type Flush = () => Promise<void>;

const registered = new Set<Flush>();
const finalFlushes = new Set<Promise<void>>();
const underWay = new Set<Promise<unknown>>();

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

/** For work that a close or a reload must wait for, but a change of screen need not. It reports its own failure. */
export function holdClose<Result>(work: Promise<Result>): Promise<Result> {
  underWay.add(work);
  return work.finally(() => underWay.delete(work));
}

/** What must happen before the page ends. */
export async function finishPendingWork(): Promise<void> {
  await Promise.all([flushPendingSaves(), Promise.allSettled(underWay)]);
}

/** Has the window close, and the program restart, only after everything is saved. */
export const saveBeforeClose = () => mivex().onBeforeClose(finishPendingWork);
