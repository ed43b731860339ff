import { randomUUID } from 'node:crypto';
import { type LibraryDocumentView, type OfficeRequest, officeFileExtension } from '#contracts/office';
import { type DocumentStorage, originalFilename, storeDocuments } from '../store-documents.ts';
import type { OfficeConverter } from './converter.ts';

interface ImportParts extends DocumentStorage {
  office: Pick<OfficeConverter, 'convertOfficePdf'>;
}

/** Adds a student's own Word or Hangul file to the library, and keeps the file beside its documents. */
export async function importOfficeDocument(
  parts: ImportParts,
  { filename, bytes, locale, folderId, courseId }: Extract<OfficeRequest, { action: 'import' }>,
  signal: AbortSignal,
): Promise<LibraryDocumentView[]> {
  const { database, office } = parts;
  const { userId } = database;
  const pdf = await office.convertOfficePdf(bytes, filename, locale, signal);
  const name = originalFilename(filename);
  const original = { path: `${userId}/originals/${randomUUID()}/${name}`, bytes };
  const now = Date.now();

  return storeDocuments(parts, { original, pdf, directory: userId, signal }, (stored) =>
    stored.map(({ id, path, pageCount, suffix }, index) => {
      const title = name.replace(officeFileExtension, '') + suffix;
      // The library lists the newest first, and the first part must come first.
      const createdAt = new Date(now - index).toISOString();
      database.mutate('documents', {
        id,
        user_id: userId,
        title,
        page_count: pageCount,
        created_at: createdAt,
        storage_path: path,
        folder_id: folderId,
        course_id: courseId,
      });
      database
        .statement('INSERT INTO office_originals (document_id, path) VALUES (?, ?)')
        .run(id, original.path);
      const noMaterial = { hasNotes: false, cardCount: 0, questionCount: 0 };
      return { id, title, pageCount, createdAt, folderId, courseId, ...noMaterial };
    }),
  );
}
