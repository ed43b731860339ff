// Imports and annotates documents until it is killed, and prints each one's id once it is reported as saved.
import { randomUUID } from 'node:crypto';
import { writeSync } from 'node:fs';
import { join } from 'node:path';
import type { LocalResult } from '#contracts/local-query';
import { LocalDatabase } from '../../src/main/local/database/index.ts';
import { LocalFiles } from '../../src/main/local/files.ts';

const [directory = '', fileSize] = process.argv.slice(2);
const database = new LocalDatabase(directory);
const files = new LocalFiles(join(directory, 'files'), database.userId);

function must({ error }: LocalResult) {
  if (error) throw new Error(error.message);
}

for (;;) {
  const id = randomUUID();
  const path = `${database.userId}/${id}.pdf`;
  const document = { id, user_id: database.userId, title: 'Lecture', storage_path: path, page_count: 20 };
  const pages = Array.from({ length: document.page_count }, (_, index) => ({
    document_id: id,
    page_no: index + 1,
  }));
  must(
    files.execute({ bucket: 'documents', action: 'upload', path, bytes: Buffer.alloc(Number(fileSize), id) }),
  );
  must(database.execute({ table: 'documents', action: 'insert', values: document }));
  must(
    database.execute({
      table: 'annotations',
      action: 'upsert',
      values: pages,
      onConflict: 'document_id, page_no',
    }),
  );
  writeSync(1, `${id}\n`);
}
