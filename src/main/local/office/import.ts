// A student's own Word, Hangul or PowerPoint file becomes documents of the library.
import { randomUUID } from 'node:crypto';
import {
  type LibraryDocumentView,
  type OfficeRequest,
  officeFileExtension,
  presentationExtension,
} from '#contracts/office';
import { type SlideText, slideTextPath } from '#contracts/slide-text';
import type { LocalDatabase } from '../database/index.ts';
import type { OnConversionProgress } from '../parser/index.ts';
import {
  type DocumentStorage,
  originalFilename,
  type StoredPart,
  storeDocuments,
} from '../store-documents.ts';
import type { OfficeConverter } from './converter.ts';

interface ImportParts extends DocumentStorage {
  office: Pick<OfficeConverter, 'convertOfficePdf' | 'convertPresentation'>;
}

type ImportRequest<Action> = Extract<OfficeRequest, { action: Action }>;
type Place = Pick<LibraryDocumentView, 'title' | 'folderId' | 'courseId'>;

function addDocuments(database: LocalDatabase, stored: StoredPart[], place: Place): LibraryDocumentView[] {
  const { folderId, courseId } = place;
  const now = Date.now();
  return stored.map(({ id, path, pageCount, suffix }, index) => {
    const title = place.title + suffix;
    // The library lists the newest first, and the first part must come first.
    const createdAt = new Date(now - index).toISOString();
    const row = database.mutate('documents', {
      id,
      user_id: database.userId,
      title,
      page_count: pageCount,
      created_at: createdAt,
      storage_path: path,
      folder_id: folderId,
      course_id: courseId,
    });
    const noMaterial = { hasNotes: false, cardCount: 0, questionCount: 0 };
    return {
      id,
      title,
      pageCount,
      createdAt,
      folderId: row.folder_id,
      courseId: row.course_id,
      ...noMaterial,
    };
  });
}

/** The Word or Hangul file itself is kept beside its documents. */
export async function importOfficeDocument(
  parts: ImportParts,
  { filename, bytes, locale, folderId, courseId }: ImportRequest<'import'>,
  signal: AbortSignal,
): Promise<LibraryDocumentView[]> {
  const { database, office } = parts;
  const { userId } = database;
  const pdf = await office.convertOfficePdf(bytes, filename, locale, signal);
  const name = originalFilename(filename);
  const original = { path: `${userId}/originals/${randomUUID()}/${name}`, bytes };

  return storeDocuments(parts, { original, pdf, directory: userId, signal }, (stored) => {
    const title = name.replace(officeFileExtension, '');
    const added = addDocuments(database, stored, { title, folderId, courseId });
    for (const { id } of added) {
      database
        .statement('INSERT INTO office_originals (document_id, path) VALUES (?, ?)')
        .run(id, original.path);
    }
    return added;
  });
}

export async function importPresentation(
  parts: ImportParts,
  { filename, bytes, folderId, courseId }: ImportRequest<'import-presentation'>,
  signal: AbortSignal,
  onProgress?: OnConversionProgress,
): Promise<LibraryDocumentView[]> {
  const { database, files, office } = parts;
  const { userId } = database;
  const { text, ...pdf } = await office.convertPresentation(bytes, signal, onProgress);
  const title = filename.replace(presentationExtension, '') || 'Untitled';
  const added = await storeDocuments(parts, { pdf, directory: userId, signal }, (stored) =>
    addDocuments(database, stored, { title, folderId, courseId }),
  );
  try {
    for (const [part, { id }] of added.entries()) {
      const content = Buffer.from(JSON.stringify({ text, part } satisfies SlideText));
      files.write('slides', slideTextPath(userId, id), content);
    }
  } catch (error) {
    console.error('The words of a deck could not be kept:', error); // it can be studied without them
  }
  return added;
}
