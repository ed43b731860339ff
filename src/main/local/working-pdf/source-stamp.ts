// Every stroke replaces the stored PDF, but not the lecture in it. The source stamp changes only with the lecture.
import { statSync } from 'node:fs';
import type { LocalDatabase } from '../database/index.ts';

/** Holds the stamp of the file that we wrote last, a space, and that of the file our marks were added to. */
export const ownSaveKey = (id: string) => `pdf-own-save:${id}`;

/** Without the time of the last status change, which a save moves by linking and renaming alone. */
function fingerprint(path: string): string {
  const { ino, size, mtimeMs } = statSync(path);
  return `${ino}:${size}:${mtimeMs}`;
}

/** Changes when a document's file is replaced or changed by anything but our own saves. Throws when it is missing. */
export function sourceStamp(database: LocalDatabase, id: string, path: string): string {
  const found = fingerprint(path);
  const [written, source] = database.preference(ownSaveKey(id))?.split(' ') ?? [];
  return written === found && source ? source : found;
}

/** What to keep under `ownSaveKey` when the file `next` takes the place of `path`. */
export const ownSaveRecord = (database: LocalDatabase, id: string, path: string, next: string) =>
  `${fingerprint(next)} ${sourceStamp(database, id, path)}`;
