// What a table query of the page costs, against its statement prepared once on the bare connection.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { LocalDatabase } from '../src/main/local/database/index.ts';
import { median, printFigure } from './figure.ts';

const directory = mkdtempSync(join(tmpdir(), 'mivex-bench-'));
const database = new LocalDatabase(directory);
const { db, userId: user_id } = database;

/**
 * One transaction for all 5,500 rows, 500 documents with ten cards each, saves a commit per row.
 */
const ids = database.transaction(() =>
  Array.from({ length: 500 }, (_, index) => {
    const document = {
      user_id,
      title: `Lecture ${index}`,
      storage_path: `${user_id}/${index}.pdf`,
      page_count: 40,
    };
    const document_id = database.mutate('documents', document).id;
    for (let card = 0; card < 10; card++)
      database.mutate('flashcards', { user_id, document_id, front: 'Front', back: 'Back' });
    return document_id;
  }),
);
const id = ids[250];

/**
 * Returns the total for all calls, as a single one is too short to time well. compare divides two
 * totals with the same number of calls, so the count cancels out.
 */
function timeOf(work: () => unknown, times: number): number {
  const start = performance.now();
  for (let time = 0; time < times; time++) work();
  return performance.now() - start;
}

/** Both sides take turns, so that a busy machine slows them alike. */
function compare(name: string, query: object, bare: () => unknown, times: number) {
  const request = { table: 'documents', action: 'select', ...query };
  // One call ahead of the timing, because execute hands an error back in its result. Unchecked, a
  // refused query could pass for a fast one.
  const { error } = database.execute(request);
  if (error) throw new Error(error.message);
  // Of 31 ratios the median is the sixteenth smallest. 6 ms against 3 ms gives 2, which is within
  // the limit of 3.
  const ratios = Array.from(
    { length: 31 },
    () => timeOf(() => database.execute(request), times) / timeOf(bare, times),
  );
  printFigure({ name: `${name}, against the bare database`, value: median(ratios), limit: 3, unit: 'times' });
}

const byId = [{ column: 'id', op: 'eq', value: id }];
const one = db.prepare('SELECT * FROM documents WHERE id = ? AND user_id = ?');
compare('one document', { filters: byId, single: 'one' }, () => one.all(id, user_id), 1000);

const cards = db.prepare('SELECT * FROM flashcards WHERE document_id = ? AND user_id = ?');
const ofDocument = [{ column: 'document_id', op: 'eq', value: id }];
compare(
  'a deck of 10 cards',
  { table: 'flashcards', filters: ofDocument },
  () => cards.all(id, user_id),
  200,
);

const library = db.prepare(`
  SELECT id, title, page_count, (SELECT count(*) FROM flashcards WHERE document_id = documents.id) AS cards
  FROM documents WHERE user_id = ? ORDER BY created_at DESC, rowid DESC`);
const newestFirst = [{ column: 'created_at', ascending: false }];
const select = 'id, title, page_count, flashcards(count)';
compare(
  '500 documents with their card counts',
  { select, order: newestFirst },
  () => library.all(user_id),
  10,
);

// A new title each time: SQLite doesn't write a row that stays the same.
let renames = 0;
/**
 * compare copies the query but not this nested object, so the getter runs at each read and one
 * request can bring new titles. Passing a spread of values would read it once and fix the title.
 * The bare side draws from the same counter.
 */
const values = {
  get title() {
    return `Lecture ${renames++}`;
  },
};
const rename = db.prepare(
  'UPDATE documents SET title = ?, updated_at = ? WHERE id = ? AND user_id = ? RETURNING *',
);
/**
 * With FULL, SQLite syncs the write to disk before the commit returns, so the bare side pays for
 * durability too. The setting belongs to the connection, which both sides share, so it is made
 * anew in every call.
 */
function renameDurably() {
  db.exec('PRAGMA synchronous = FULL');
  rename.all(values.title, new Date().toISOString(), id, user_id);
}
compare(
  'renaming a document, until it is on disk',
  { action: 'update', values, filters: byId },
  renameDurably,
  20,
);

database.close();
rmSync(directory, { recursive: true });
