// Reads or changes what a running app has stored, from outside.
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { LocalDatabase } from '../src/main/local/database/index.ts';
import type { OpenWindow } from './open-window.ts';
import { openStore } from './pdfs/store.ts';

export function inDatabase<Result>(
  { userData }: OpenWindow,
  work: (database: LocalDatabase) => Result,
): Result {
  const database = new LocalDatabase(userData);
  try {
    return work(database);
  } finally {
    database.close();
  }
}

/** With its files and working PDFs too. */
export async function inStore<Result>(app: OpenWindow, use: (store: ReturnType<typeof openStore>) => Result) {
  const store = openStore(app.userData);
  try {
    return await use(store);
  } finally {
    await store.close();
  }
}

/** On a bare connection: the program's own would create a table again that a story has put aside. */
export function runSql({ userData }: { userData: string }, statement: string): void {
  const db = new Sqlite(join(userData, 'mivex.sqlite'));
  try {
    db.exec(statement);
  } finally {
    db.close();
  }
}
