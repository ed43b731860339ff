import { codeOf } from '#contracts/failures';
import { PILOT_UNIVERSITIES } from '#core/schemas/universities';
import { PAGES_PER_UPLOAD_PART } from '#shared/page-ranges';
import type { LocalDatabase } from '../database/index.ts';
import type { LocalFiles } from '../files.ts';
import { type Lecture, Library } from './library.ts';

const LONGEST_TITLE = 500;
const importedFlag = 'prototype-imported';
/** While the import is unfinished, the ids it is done with: a lecture deleted since must not return. */
const finishedKey = 'prototype-imported-ids';
/** Older than any mark, so that the notes show as out of date. */
const longAgo = new Date(0).toISOString();

/** At every start: writes the universities, and takes over the library of an earlier version once. */
export function bootstrapLocal(database: LocalDatabase, files: LocalFiles, userData: string) {
  database.transaction(() => {
    for (const { code, nameEn, nameKo } of PILOT_UNIVERSITIES) {
      database.mutate('universities', { code, name_en: nameEn, name_ko: nameKo }, 'upsert', 'code');
    }
  });
  if (database.preference(importedFlag)) return;

  let library: Library | undefined;
  try {
    library = new Library(userData);
    importLibrary(database, files, library);
  } catch (error) {
    console.error('Could not import the earlier library:', error);
  } finally {
    library?.close();
  }
}

/** Errors of the disk and of SQLite carry a code, and may be gone by the next start. Invalid data stays invalid. */
const isTemporary = (error: unknown) =>
  error instanceof Error && 'code' in error && codeOf(error) !== 'fileUnfit';

function importLibrary(database: LocalDatabase, files: LocalFiles, library: Library) {
  const finishedIds = () => database.preference(finishedKey)?.split(',') ?? [];
  const markFinished = ({ id }: Lecture) =>
    database.setPreference(finishedKey, [...finishedIds(), id].join(','));
  let isComplete = true;
  for (const lecture of library.list()) {
    if (finishedIds().includes(lecture.id)) continue;
    try {
      database.transaction(() => {
        importLecture(database, files, library, lecture);
        markFinished(lecture);
      });
    } catch (error) {
      console.error(`Could not import the lecture ${lecture.id}:`, error);
      if (isTemporary(error)) isComplete = false;
      else markFinished(lecture);
    }
  }
  if (!isComplete) return;
  database.transaction(() => {
    database.setPreference(importedFlag, '1');
    database.deletePreference(finishedKey);
  });
}

function importLecture(database: LocalDatabase, files: LocalFiles, library: Library, lecture: Lecture) {
  const { id, title, pageCount, createdAt, updatedAt } = lecture;
  const path = `${database.userId}/${id}.pdf`;
  const document = {
    id,
    user_id: database.userId,
    title: title.slice(0, LONGEST_TITLE),
    // No document counts more pages than this, however long its PDF is.
    page_count: Math.min(pageCount, PAGES_PER_UPLOAD_PART),
    storage_path: path,
  };
  database.mutate('documents', { ...document, created_at: createdAt, updated_at: updatedAt }, 'upsert');

  for (const [page, marks] of library.annotations(lecture)) {
    const row = { document_id: id, page_no: page, ...marks, updated_at: updatedAt };
    database.mutate('annotations', row, 'upsert', 'document_id,page_no');
  }

  const summary = library.summary(lecture);
  if (summary) {
    const { style, content, model, stale } = summary;
    const row = { document_id: id, style, content, model, updated_at: stale ? longAgo : summary.updatedAt };
    database.mutate('document_notes', { ...row, status: 'done' }, 'upsert', 'document_id,style');
  }

  // Last, so that a lecture which is refused leaves no file.
  files.write('documents', path, library.pdf(lecture), { upsert: true });
}
