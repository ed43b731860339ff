import { Failure } from '#contracts/failures';
import { MAX_FILE_BYTES } from '#contracts/fields';
import { dataOf } from '#contracts/local-client';
import type { LibraryDocumentView } from '#contracts/office';
import type { Row } from '#contracts/tables';
import { downloadPdf, localClient } from './client.ts';
import { dreloStatus } from './drelo.ts';
import { announce } from './events.ts';
import { libraryResource } from './library-resource.ts';
import { callLocalService } from './services.ts';

export const MAX_UPLOAD_FILE_MB = MAX_FILE_BYTES / 2 ** 20;

export interface DocumentPart {
  file: File;
  pageCount: number;
}

type ListedRow = Pick<
  Row<'documents'>,
  'id' | 'title' | 'page_count' | 'created_at' | 'folder_id' | 'course_id'
> & {
  document_notes?: { status: string }[];
  flashcards?: { count: number }[];
  generated_questions?: { count: number }[];
};

const documentRows = () => localClient.from('documents');
const pdfs = localClient.storage.from('documents');
const deleteStored = callLocalService('lib/library:deleteDocument');

/** A Mac may hand over a name with its Korean syllables taken apart. */
export const titleOf = (file: File, fallback: string) =>
  file.name.normalize('NFC').replace(/\.pdf$/i, '') || fallback;

const viewOf = (row: ListedRow): LibraryDocumentView => ({
  id: row.id,
  title: row.title,
  pageCount: row.page_count,
  createdAt: row.created_at,
  hasNotes: row.document_notes?.some(({ status }) => status === 'done') ?? false,
  cardCount: row.flashcards?.[0]?.count ?? 0,
  questionCount: row.generated_questions?.[0]?.count ?? 0,
  folderId: row.folder_id,
  courseId: row.course_id,
});

/** Stores all of the parts or none; in a list with the newest first, they stand in the order they came. */
export async function createDocuments(
  parts: Iterable<DocumentPart> | AsyncIterable<DocumentPart>,
  userId: string,
  folderId: string | null = null,
  courseId: string | null = null,
): Promise<LibraryDocumentView[]> {
  const uploaded = [];
  try {
    for await (const { file, pageCount } of parts) {
      const id = crypto.randomUUID();
      const { path } = await dataOf(pdfs.upload(`${userId}/${id}.pdf`, file, { upsert: false }));
      uploaded.push({ id, title: titleOf(file, 'Untitled'), storage_path: path, page_count: pageCount });
    }
    const now = Date.now();
    const rows = uploaded.map((part, index) => ({
      ...part,
      user_id: userId,
      folder_id: folderId,
      course_id: courseId,
      created_at: new Date(now - index).toISOString(),
    }));
    await dataOf(documentRows().insert(rows));
    return rows.map(viewOf);
  } catch (error) {
    await Promise.allSettled([pdfs.remove(uploaded.map((part) => part.storage_path))]);
    throw error;
  }
}

/** The newest first. */
export async function listDocuments(): Promise<LibraryDocumentView[]> {
  const rows = await dataOf(
    documentRows()
      .select(
        'id, title, page_count, created_at, folder_id, course_id, ' +
          'document_notes(status), flashcards(count), generated_questions(count)',
      )
      .shaped<ListedRow>()
      .order('created_at', { ascending: false }),
  );
  return rows.map(viewOf);
}

export const documents = libraryResource(listDocuments);

/** Those of these documents that the student has written on. */
export async function markedDocuments(ids: string[]): Promise<Set<string>> {
  const marks = ['strokes', 'texts', 'highlights'] as const;
  const pages = await Promise.all(
    marks.map((kind) =>
      dataOf(localClient.from('annotations').select('document_id').in('document_id', ids).neq(kind, [])),
    ),
  );
  return new Set(pages.flat().map(({ document_id }) => document_id));
}

/** When material can't be made because its document was deleted meanwhile, the student needs no error. */
export const isDeleted = (id: string): Promise<boolean> =>
  documents.load().then(
    (all) => all.every((document) => document.id !== id),
    () => false,
  );

async function readDocument(id: string) {
  const row = await dataOf(
    documentRows().select('title, storage_path, page_count, folder_id, course_id').eq('id', id).maybeSingle(),
  );
  if (!row) throw new Failure('documentGone');
  return row;
}

/** A document without its PDF and marks, for those who read these through the working PDF. */
export async function loadDocumentRecord(id: string) {
  const row = await readDocument(id);
  return {
    title: row.title,
    pageCount: row.page_count,
    folderId: row.folder_id,
    courseId: row.course_id,
  };
}

/** For when another program has added or removed pages. */
export const storePageCount = (id: string, pageCount: number) =>
  dataOf(documentRows().update({ page_count: pageCount }).eq('id', id));

export async function downloadDocumentPdf(id: string): Promise<Uint8Array> {
  return downloadPdf((await readDocument(id)).storage_path);
}

/** With its files, its past papers and all that was made from it. */
export async function deleteDocument(id: string): Promise<void> {
  await deleteStored({ data: { id } });
  dreloStatus.invalidate(); // a lecture of the site can be fetched again
  announce('desktop:library-changed');
}
