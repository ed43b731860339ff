/*
 * Remembers opened documents in local storage: a short list, and the last one overall and per
 * course. Recording announces the change after all writes, so that listeners read the new state.
 */
import { announce } from './events.ts';
import { readStored, readStoredJson, writeStored } from './storage.ts';

const listKey = 'mivex:recent-files';
const listLength = 5;

const lastKey = (courseId?: string | null) =>
  courseId ? `mivex:recent:${courseId}` : 'mivex:recent-document';

/** The document that was opened last, in a course or anywhere. */
export const readLastDocument = (courseId?: string) => readStored(lastKey(courseId));

/** Document ids, the latest first. */
export function readRecentFiles(): string[] {
  const stored = readStoredJson(listKey);
  const entries: unknown[] = Array.isArray(stored) ? stored : [readLastDocument()];
  const ids = entries.filter((id): id is string => typeof id === 'string' && id !== '');
  return [...new Set(ids)].slice(0, listLength);
}

export function recordRecentFile(id: string, courseId: string | null = null): void {
  // Has to come before the next write: without a stored list, readRecentFiles falls back to the
  // last document, which that write replaces.
  writeStored(listKey, JSON.stringify([...new Set([id, ...readRecentFiles()])].slice(0, listLength)));
  writeStored(lastKey(), id);
  if (courseId) writeStored(lastKey(courseId), id);
  announce('desktop:recent-files-changed');
}
