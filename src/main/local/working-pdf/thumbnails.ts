// Pictures of first pages. Drawing one reads the whole PDF, so they are kept; each goes with its document.
import type { KeptThumbnail, PdfRequest } from '#contracts/pdf';
import type { LocalDatabase } from '../database/index.ts';
import { identityOf } from './stored-file.ts';

type NewThumbnail = Omit<Extract<PdfRequest, { action: 'keepThumbnail' }>, 'action'>;

/** The file's identity serves as its revision: it notices any program's change without reading the file. */
export function keptThumbnail(database: LocalDatabase, id: string, path: string): KeptThumbnail {
  const revision = identityOf(path) ?? 'missing';
  const picture = database
    .statement('SELECT width, jpeg FROM document_thumbnails WHERE document_id = ? AND revision = ?')
    .get(id, revision) as KeptThumbnail['picture'];
  return { revision, picture };
}

export function keepThumbnail(database: LocalDatabase, { id, revision, width, jpeg }: NewThumbnail): void {
  database
    .statement('REPLACE INTO document_thumbnails (document_id, revision, width, jpeg) VALUES (?, ?, ?, ?)')
    .run(id, revision, width, jpeg);
}
