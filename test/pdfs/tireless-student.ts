// Writes notes and rows without a pause until it is killed, and prints the number of each step once it is reported as saved.
import { writeSync } from 'node:fs';
import { pageSchema } from '#contracts/pdf';
import { notes } from './marks.ts';
import { openStore } from './store.ts';

const [userData = '', id = '', firstStep] = process.argv.slice(2);
const { database, pdfs } = openStore(userData);
const opened = await pdfs.execute({ action: 'read', id });
let { revision } = opened;

async function save(page: number, text: string) {
  ({ revision } = await pdfs.execute({ action: 'save', id, revision, page, ...notes(text) }));
}

for (const { page_no, strokes, texts, highlights } of opened.needsEmbedding
  ? database.rows('annotations')
  : []) {
  await save(page_no, pageSchema.parse({ strokes, texts, highlights }).texts[0]?.text ?? '');
}

for (let step = Number(firstStep); ; step++) {
  const values = [1, 2, 3].map(() => ({ user_id: database.userId, name: String(step) }));
  const { error } = database.execute({ table: 'folders', action: 'insert', values });
  if (error) throw new Error(error.message);
  await save(1 + (step % 3), String(step));
  writeSync(1, `${step}\n`);
}
