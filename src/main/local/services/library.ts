// What the student deletes goes with its files, at once or at the next start.
import type { DreloSource } from '#contracts/drelo';
import { Failure } from '#contracts/failures';
import type { ServiceData } from '#contracts/services';
import { deleteWithFiles, type Storage } from '../unfinished-files.ts';

interface Parts extends Storage {
  sync: { store: { sources(): DreloSource[]; forgetDeletedTexts(): void } };
}

/**
 * The long PDF of the site whose last part this is. A downloaded Word or PowerPoint file stays: the student may have
 * opened it from Finder, and written in it.
 */
function wholePdfOf({ database, sync }: Parts, documentId: string): string[] {
  const versions = sync.store.sources().flatMap((source) => source.versions);
  const version = versions.find(({ documentIds }) => documentIds.includes(documentId));
  if (!version?.path.endsWith('.pdf')) return [];
  const others = version.documentIds.filter((id) => id !== documentId);
  return others.some((id) => database.find('documents', id)) ? [] : [version.path];
}

export function deleteDocument(parts: Parts, { id }: ServiceData<'lib/library:deleteDocument'>) {
  const { database } = parts;
  const document = database.find('documents', id);
  if (!document) throw new Failure('documentGone');
  const papers = database.rows('past_papers', 'WHERE document_id = ?', [id]);
  const stored = [document, ...papers].map(({ storage_path }) => storage_path);
  const paths = new Set([...stored, ...wholePdfOf(parts, id)]);
  deleteWithFiles(parts, { paths: [...paths], imagesOf: id }, () => {
    for (const paper of papers) database.remove('past_papers', paper.id);
    database.remove('documents', id);
  });
  parts.sync.store.forgetDeletedTexts();
  return { ok: true as const };
}

export function deletePastPaper(parts: Parts, { id }: ServiceData<'lib/library:deletePastPaper'>) {
  const paper = parts.database.find('past_papers', id);
  const paths = paper ? [paper.storage_path] : [];
  deleteWithFiles(parts, { paths }, () => parts.database.remove('past_papers', id));
  return { ok: true as const };
}
