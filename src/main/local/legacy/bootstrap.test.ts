import { randomUUID } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { lecturePdf } from '../../../../test/pdfs/index.ts';
import { notes } from '../../../../test/pdfs/marks.ts';
import { openStore } from '../../../../test/pdfs/store.ts';
import { bootstrapLocal } from './index.ts';
import { Library } from './library.ts';

const pdf = Buffer.from(await lecturePdf());
const [created, updated, summarised] = ['01', '02', '03'].map((day) => `2025-03-${day}T00:00:00.000Z`);
const { annotations } = notes('예전 필기');

function installation() {
  const userData = mkdtempSync(join(tmpdir(), 'legacy-'));
  const store = openStore(userData);
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(async () => {
    logged.mockRestore();
    await store.close();
    rmSync(userData, { recursive: true });
  });
  return {
    ...store,
    userData,
    logged,
    start: () => bootstrapLocal(store.database, store.files, userData),
    titles: () => store.database.rows('documents', 'ORDER BY title').map(({ title }) => title),
    isDone: () => store.database.preference('prototype-imported') === '1',
    /** Its annotations are at revision 4. */
    addLecture(
      title: string,
      { pages = 3, marks = JSON.stringify(annotations), summaryRevision = 4, file = pdf } = {},
    ) {
      new Library(userData).close();
      const id = randomUUID();
      const db = new Sqlite(join(userData, 'library.sqlite'));
      db.prepare('INSERT INTO documents VALUES (?, ?, ?, ?, ?, 4)').run(id, title, pages, created, updated);
      db.prepare('INSERT INTO annotations VALUES (?, 2, ?)').run(id, marks);
      db.prepare("INSERT INTO summaries VALUES (?, '# Notes', 'grouped-by-topic', 'gpt', ?, ?)").run(
        id,
        summarised,
        summaryRevision,
      );
      db.close();
      writeFileSync(join(userData, 'lectures', `${id}.pdf`), file);
      return id;
    },
  };
}

test('a first start writes the universities; later ones keep their ids and import nothing', () => {
  const { start, database, addLecture, titles, isDone } = installation();
  start();
  const universities = database.rows('universities');
  expect([universities.length, isDone()]).toEqual([4, true]);
  addLecture('Too late');
  start();
  expect([database.rows('universities'), titles()]).toEqual([universities, []]);
});

test('a lecture arrives with its PDF, marks and notes, and its marks are stamped at the first opening', async () => {
  const { start, database, pdfs, addLecture } = installation();
  const id = addLecture('신호와 시스템');
  const stale = addLecture('Annotated since', { summaryRevision: 3 });
  start();

  expect(database.find('documents', id)).toMatchObject({
    title: '신호와 시스템',
    page_count: 3,
    storage_path: `${database.userId}/${id}.pdf`,
    created_at: created,
    updated_at: updated,
  });
  const notesOf = (id: string) => database.rows('document_notes', 'WHERE document_id = ?', [id]);
  expect(notesOf(id)).toMatchObject([
    { content: '# Notes', style: 'grouped-by-topic', status: 'done', updated_at: summarised },
  ]);
  expect(notesOf(stale)).toMatchObject([{ updated_at: '1970-01-01T00:00:00.000Z' }]);

  const { bytes, revision, pagesToEmbed } = await pdfs.execute({ action: 'read', id });
  expect([pdf.equals(bytes), pagesToEmbed]).toEqual([true, [2]]);
  await pdfs.execute({ action: 'save', id, revision, page: 2, ...notes('예전 필기') });
  expect(database.rows('annotations', 'WHERE document_id = ?', [id])).toEqual([
    { document_id: id, page_no: 2, ...annotations, updated_at: updated },
  ]);
});

test.each([
  ['marks that are no JSON', { marks: '{' }],
  ['marks of another shape', { marks: '{"strokes":1}' }],
  ['an empty file', { file: Buffer.alloc(0) }],
])('a lecture with %s is left out for good, and stops nothing', (_, fault) => {
  const { start, database, addLecture, titles, isDone, logged } = installation();
  addLecture('Before');
  addLecture('Bad', fault);
  addLecture('Behind');
  start();
  expect([titles(), database.rows('annotations').length, isDone()]).toEqual([['Before', 'Behind'], 2, true]);
  expect(logged).toHaveBeenCalledOnce();
});

test('a long script comes too', () => {
  const { start, addLecture, titles } = installation();
  addLecture('Script', { pages: 150 });
  start();
  expect(titles()).toEqual(['Script']);
});

test('a lecture that could not be read comes at the next start, and one deleted meanwhile does not return', () => {
  const { start, database, userData, addLecture, titles, isDone } = installation();
  addLecture('Deleted');
  const path = join(userData, 'lectures', `${addLecture('Late')}.pdf`);
  rmSync(path);
  start();
  expect([titles(), isDone()]).toEqual([['Deleted'], false]);

  database.statement('DELETE FROM documents').run();
  writeFileSync(path, pdf);
  start();
  expect([titles(), isDone()]).toEqual([['Late'], true]);
});

test('a damaged earlier library neither stops the start nor is overwritten', () => {
  const { start, database, userData, isDone } = installation();
  const path = join(userData, 'library.sqlite');
  writeFileSync(path, 'This was a database once.');
  start();
  expect([database.rows('universities').length, isDone()]).toEqual([4, false]);
  expect(readFileSync(path, 'utf8')).toBe('This was a database once.');
});
