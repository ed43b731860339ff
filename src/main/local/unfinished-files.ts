// A file and the rows that name it can't change in one step. So each is noted before it is stored, and in the
// transaction that deletes its rows. Where the program ended in between, the next start finishes what was noted.
// It removes nothing else: after a restored backup, a PDF that no row names may hold the student's handwriting.
import { statSync } from 'node:fs';
import type { LocalDatabase } from './database/index.ts';
import type { LocalFiles } from './files.ts';

export interface Storage {
  database: LocalDatabase;
  files: LocalFiles;
}

const fileKey = (path: string) => `unfinished-file:${path}`;
const imagesKey = (documentId: string) => `unfinished-images:${documentId}`;
/** In place of an import's size: the file goes, whatever was written on it. */
const DELETED = 'deleted';

/** Call it before the file is written. */
export const noteImport = (database: LocalDatabase, path: string, { length }: Uint8Array) =>
  database.setPreference(fileKey(path), String(length));

export const endImport = (database: LocalDatabase, path: string) => database.deletePreference(fileKey(path));

/** For the page, which writes the rows of its imports in a request of their own. */
export function endImportsWithRows(database: LocalDatabase): void {
  const rows = ['documents', 'past_papers'].map(
    (table) => `SELECT '${fileKey('')}' || storage_path FROM ${table}`,
  );
  database.statement(`DELETE FROM local_preferences WHERE key IN (${rows.join(' UNION ')})`).run();
}

function removeNotedFile({ database, files }: Storage, path: string): void {
  files.removeDocument(path);
  database.deletePreference(fileKey(path));
}

function removeNotedImages({ database, files }: Storage, documentId: string): void {
  files.removeImages(documentId);
  database.deletePreference(imagesKey(documentId));
}

function tryEach<Item>(items: Item[], remove: (item: Item) => void): void {
  for (const item of items) {
    try {
      remove(item);
    } catch (error) {
      console.error('A file could not be removed, and will be at the next start:', error);
    }
  }
}

export const discardFiles = (storage: Storage, paths: string[]) =>
  tryEach(paths, (path) => removeNotedFile(storage, path));

/** Deletes the rows, and then their files; a document also has images of its pages. When the rows stay, so do the files. */
export function deleteWithFiles(
  storage: Storage,
  { paths, imagesOf }: { paths: string[]; imagesOf?: string },
  deleteRows: () => void,
): void {
  const { database } = storage;
  database.durably(() => {
    for (const path of paths) database.setPreference(fileKey(path), DELETED);
    if (imagesOf) database.setPreference(imagesKey(imagesOf), '');
    deleteRows();
  });
  discardFiles(storage, paths);
  if (imagesOf) tryEach([imagesOf], (id) => removeNotedImages(storage, id));
}

/** At the start, before anything is imported. */
export function finishNotedFiles(storage: Storage): void {
  const { database, files } = storage;
  const noted = (key: string) =>
    database
      .statement('SELECT key, value FROM local_preferences WHERE key GLOB ?')
      .all(`${key}*`)
      .map(({ key: found, value }) => ({ name: String(found).slice(key.length), value }));

  endImportsWithRows(database);
  tryEach(noted(fileKey('')), ({ name, value }) => {
    const found = statSync(files.documentPath(name), { throwIfNoEntry: false });
    // An import of another size was finished and written on: the note comes from a backup.
    if (value === DELETED || String(found?.size) === value) removeNotedFile(storage, name);
    else endImport(database, name);
  });
  tryEach(noted(imagesKey('')), ({ name }) => removeNotedImages(storage, name));
}
