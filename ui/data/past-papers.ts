import { MAX_FILE_BYTES } from '#contracts/fields';
import { dataOf } from '#contracts/local-client';
import * as m from '#messages';
import { downloadPdf, localClient } from './client.ts';
import { MAX_UPLOAD_FILE_MB, titleOf } from './documents.ts';
import { callLocalService } from './services.ts';

export interface PastPaper {
  id: string;
  documentId: string;
  title: string;
  pageCount: number;
  storagePath: string;
  createdAt: string;
}

const untitled = 'Past paper';
const papers = () => localClient.from('past_papers');
const pdfs = localClient.storage.from('documents');
const deleteStored = callLocalService('lib/library:deletePastPaper');

/** The newest first. */
export async function listPastPapersForDocuments(documentIds: string[]): Promise<PastPaper[]> {
  if (!documentIds.length) return [];
  const rows = await dataOf(
    papers().select().in('document_id', documentIds).order('created_at', { ascending: false }),
  );
  return rows.flatMap(({ id, document_id, title, page_count, storage_path, created_at }) =>
    document_id === null
      ? []
      : {
          id,
          documentId: document_id,
          title: title ?? untitled,
          pageCount: page_count,
          storagePath: storage_path,
          createdAt: created_at,
        },
  );
}

export const listPastPapers = (documentId: string) => listPastPapersForDocuments([documentId]);

/** Why a file is not even tried, if so. Some systems tell no type, so the name counts too. */
export function pastPaperRefusal({ name, type, size }: File): string | undefined {
  if (type !== 'application/pdf' && !/\.pdf$/i.test(name)) return m.library_err_not_pdf({ name });
  return size > MAX_FILE_BYTES ? m.library_err_too_large({ name, max: MAX_UPLOAD_FILE_MB }) : undefined;
}

export async function uploadPastPaper(
  file: File,
  userId: string,
  documentId: string,
  pageCount: number,
): Promise<PastPaper> {
  const id = crypto.randomUUID();
  const title = titleOf(file, untitled);
  const { path } = await dataOf(pdfs.upload(`${userId}/papers/${id}.pdf`, file, { upsert: false }));
  try {
    const row = {
      id,
      user_id: userId,
      document_id: documentId,
      storage_path: path,
      title,
      page_count: pageCount,
    };
    await dataOf(papers().insert(row));
  } catch (error) {
    await pdfs.remove([path]);
    throw error;
  }
  return { id, documentId, title, pageCount, storagePath: path, createdAt: new Date().toISOString() };
}

export const downloadPastPaperPdf = downloadPdf;

export async function deletePastPaper(id: string): Promise<void> {
  await deleteStored({ data: { id } });
}
