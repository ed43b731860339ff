// Imports files and writes rows and notes without a pause until it is killed. It prints whether the lecture
// had marks still to be stamped, and then the number of each step once that is reported as saved.
import { writeSync } from 'node:fs';
import type { LocalResult } from '#contracts/local-query';
import { pageSchema } from '#contracts/pdf';
import { notes } from './marks.ts';
import { openStore } from './store.ts';

const [userData = '', id = '', firstStep] = process.argv.slice(2);
const { database, files, pdfs } = openStore(userData);
const user_id = database.userId;

await pdfs.recover();
const opened = await pdfs.execute({ action: 'read', id });
if (opened.externalChanges) throw new Error('Mivex took its own file for another app’s.');
writeSync(1, `${opened.pagesToEmbed.length > 0}\n`);
let { revision } = opened;

async function save(page: number, text: string) {
  ({ revision } = await pdfs.execute({ action: 'save', id, revision, page, ...notes(text) }));
}

function must({ error }: LocalResult) {
  if (error) throw new Error(error.message);
}

for (const { page_no, strokes, texts, highlights } of database.rows('annotations')) {
  if (!opened.pagesToEmbed.includes(page_no)) continue;
  await save(page_no, pageSchema.parse({ strokes, texts, highlights }).texts[0]?.text ?? '');
}

for (let step = Number(firstStep); ; step++) {
  const name = String(step);
  const bytes = Buffer.alloc(100_000, name);
  must(files.execute({ bucket: 'documents', action: 'upload', path: `${user_id}/uploads/${name}`, bytes }));
  const values = [1, 2, 3].map(() => ({ user_id, name }));
  must(database.execute({ table: 'folders', action: 'insert', values }));
  await save(1 + (step % 3), name);
  writeSync(1, `${name}\n`);
}
