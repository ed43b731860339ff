import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { LocalDatabase } from '../../src/main/local/database/index.ts';
import { LocalFiles } from '../../src/main/local/files.ts';
import { WorkingPdf } from '../../src/main/local/working-pdf/index.ts';

/** The database, the files and the working PDFs of a user-data folder, without the rest of the host. */
export function openStore(userData: string) {
  const database = new LocalDatabase(userData);
  const files = new LocalFiles(join(userData, 'files'), database.userId);
  const pdfs = new WorkingPdf(database, files);
  return {
    database,
    files,
    pdfs,
    addDocument(bytes: Uint8Array, pages: number) {
      const id = randomUUID();
      const path = `${database.userId}/${id}.pdf`;
      files.write('documents', path, bytes);
      database.mutate('documents', {
        id,
        user_id: database.userId,
        title: 'Lecture',
        storage_path: path,
        page_count: pages,
      });
      return id;
    },
    async close() {
      await pdfs.close();
      database.close();
    },
  };
}
