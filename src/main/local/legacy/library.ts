import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite, { type Database } from 'better-sqlite3';
import * as z from 'zod/mini';
import { listOf } from '#contracts/fields';
import { PdfHighlightSchema, StrokeSchema, TextBoxSchema } from '#core/schemas/annotations';
import { checked } from '../checked.ts';

const idSchema = z.guid();

const annotationsSchema = z.object({
  strokes: listOf(StrokeSchema, 20_000),
  texts: listOf(TextBoxSchema, 2_000),
  highlights: listOf(PdfHighlightSchema, 10_000),
});

export interface Lecture {
  id: string;
  title: string;
  pageCount: number;
  createdAt: string;
  updatedAt: string;
  /** Raised by every change of its annotations. */
  revision: number;
}

interface Summary {
  content: string;
  style: string;
  model: string;
  updatedAt: string;
  /** The lecture's, when the summary was written. */
  revision: number;
}

const tables = `
  CREATE TABLE IF NOT EXISTS documents (
    id TEXT PRIMARY KEY, title TEXT NOT NULL, page_count INTEGER NOT NULL,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL, revision INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS annotations (
    document_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
    page INTEGER NOT NULL, content TEXT NOT NULL, PRIMARY KEY (document_id, page)
  );
  CREATE TABLE IF NOT EXISTS summaries (
    document_id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE, content TEXT NOT NULL,
    style TEXT NOT NULL, model TEXT NOT NULL, updated_at TEXT NOT NULL, revision INTEGER NOT NULL
  );
  PRAGMA user_version = 1;`;

/** Where earlier versions kept the lectures: `library.sqlite` and `lectures/`. It is only read. */
export class Library {
  readonly #db: Database;
  readonly #lectures: string;

  constructor(userData: string) {
    this.#lectures = join(userData, 'lectures');
    mkdirSync(this.#lectures, { recursive: true, mode: 0o700 });
    this.#db = new Sqlite(join(userData, 'library.sqlite'));
    try {
      this.#db.exec(`PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON; ${tables}`);
    } catch (error) {
      this.#db.close();
      throw error;
    }
  }

  list() {
    return this.#db
      .prepare<[], Lecture>(`
        SELECT id, title, page_count AS pageCount, created_at AS createdAt, updated_at AS updatedAt, revision
        FROM documents ORDER BY updated_at DESC`)
      .all();
  }

  pdf({ id }: Lecture) {
    return readFileSync(join(this.#lectures, `${checked(idSchema, id)}.pdf`));
  }

  /** By page number. */
  annotations({ id }: Lecture) {
    const rows = this.#db
      .prepare<[string], { page: number; content: string }>(
        'SELECT page, content FROM annotations WHERE document_id = ?',
      )
      .all(id);
    return new Map(rows.map(({ page, content }) => [page, checked(annotationsSchema, JSON.parse(content))]));
  }

  summary({ id, revision }: Lecture) {
    const summary = this.#db
      .prepare<[string], Summary>(
        'SELECT content, style, model, updated_at AS updatedAt, revision FROM summaries WHERE document_id = ?',
      )
      .get(id);
    return summary ? { ...summary, stale: summary.revision !== revision } : null;
  }

  close() {
    this.#db.close();
  }
}
