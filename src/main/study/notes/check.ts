import { Failure } from '#contracts/failures';
import type { PageInventoryEntry } from '#core/prompts/notes-evidence';
import { inThread } from '../../local/thread.ts';
import script from './check-thread.ts?thread';
import type { UpdatedSections } from './evidence.ts';

export interface WrittenNotes {
  text: string;
  inventory: PageInventoryEntry[];
}

/** Parsing long notes would hold up the student's saves for half a second, and a text of stray marks for far longer. */
const runCheck = <Result>(workerData: unknown, signal?: AbortSignal): Promise<Result> =>
  inThread(script, workerData, {
    limitMs: 20_000, // several times what the longest notes take
    tooSlow: new Failure('summaryNotChecked'),
    signal,
  });

/** Cleans and checks what the model wrote, and returns the notes to store. */
export const checkNotes = (written: WrittenNotes, signal?: AbortSignal): Promise<string> =>
  runCheck({ written }, signal);

/** The same for the sections of an update, which come back in their order. */
export const checkSections = (updated: UpdatedSections): Promise<string[]> => runCheck({ updated });
