import type { HostSilence } from '#contracts/bridge';
import { mivex } from './bridge.ts';

/** Writes what its owner still holds unsaved, and rejects when it cannot. It may be called while it runs. */
type Flush = () => Promise<void>;

/** The value tells whether the owner holds anything unsaved. */
const registered = new Map<Flush, () => boolean>();
const finalFlushes = new Set<Promise<void>>();
const runningWork = new Set<Promise<unknown>>();
const longWork = new Map<Promise<unknown>, 'import' | 'writing'>();

const run = async (flush: Flush) => flush();

/** Returns a function that ends the registration and flushes one last time. */
export function registerPendingSave(flush: Flush, hasUnsaved = () => false): () => void {
  registered.set(flush, hasUnsaved);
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
  const outcomes = await Promise.allSettled([...finalFlushes, ...[...registered.keys()].map(run)]);
  const failure = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failure) throw failure.reason;
}

/** For work that a close or a reload must wait for, but a change of screen need not. It reports its own failure. */
export function holdClose<Result>(work: Promise<Result>): Promise<Result> {
  runningWork.add(work);
  return work.finally(() => runningWork.delete(work));
}

/**
 * For work that can take minutes, and would end with the page. A change of language is refused meanwhile, and a close
 * names it to the student.
 */
export function trackLongWork<Result>(kind: 'import' | 'writing', work: Promise<Result>): Promise<Result> {
  const tell = () => {
    const [first, ...others] = new Set(longWork.values());
    void mivex().setLongWork(others.length ? 'both' : first);
  };
  longWork.set(work, kind);
  tell();
  return work.finally(() => {
    longWork.delete(work);
    tell();
  });
}

export const hasLongWork = () => longWork.size > 0;

/** What must happen before the page ends. */
export async function finishPendingWork(givesUpLongWork = false): Promise<void> {
  do {
    const work = [...runningWork, ...(givesUpLongWork ? [] : longWork.keys())];
    if (work.length) await Promise.allSettled([flushPendingSaves(), ...work]);
    await flushPendingSaves(); // last, since the student may have written on meanwhile
  } while (runningWork.size); // a save that meets another program's version goes on with its stamps
}

/** The browser's own reload waits for nobody: it can only be made to ask, while the saves begin. */
function askWhileUnsaved(event: BeforeUnloadEvent): void {
  flushPendingSaves().catch(() => {}); // their owners show the failures
  const isUnsaved = [...registered.values()].some((hasUnsaved) => hasUnsaved());
  if (isUnsaved || finalFlushes.size || runningWork.size || longWork.size) event.preventDefault();
}

/** Has the window close, and the program restart, only after everything is saved. */
export function saveBeforeClose(): void {
  mivex().onBeforeClose(finishPendingWork);
  addEventListener('beforeunload', askWhileUnsaved);
}

/** While the host is silent, every save waits. */
export const onHostSilence = (listener: (silence: HostSilence | undefined) => void) =>
  mivex().onHostSilence(listener);
