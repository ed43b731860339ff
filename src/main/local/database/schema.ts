/*
 * Joins the shared column lists with the access, defaults and unique groups set here into one
 * record per table, built once when the module loads. `tableSchema` hands out these records by
 * name, and the other modules read them to check, encode and write rows. Table and column names
 * can't be bound as SQL parameters, so `tableSchema` and `columnName` throw on any they don't
 * know. `createTables` turns the same records into tables and indexes, which keeps the database
 * and the checks in step.
 */
import type { Database } from 'better-sqlite3';
import type { LocalQuery } from '#contracts/local-query';
import { type Column, type Row, type TableName, tables } from '#contracts/tables';

/** A row of whichever table a request names. */
export type AnyRow = Record<string, unknown>;

interface Settings<Values> {
  /** What the page may do with the table. The host may do everything. */
  rendererAccess: LocalQuery['action'][];
  defaults?: Partial<Values>;
  /**
   * Each inner list is one constraint over its columns together: `['term_id', 'course_code']` lets
   * a course code recur in another term. An `ON CONFLICT` key in `write-row.ts` must match one of
   * these groups or the primary key, or SQLite refuses the statement.
   */
  unique?: (keyof Values)[][];
}

/**
 * One array serves many tables, so changing it in place would change the access of them all.
 */
const read: LocalQuery['action'][] = ['select'];
const edit: LocalQuery['action'][] = ['select', 'insert', 'update', 'delete'];

/** A new row has the present time there, unless it is given another. */
export const timeColumns = ['created_at', 'updated_at', 'due_at', 'started_at'] as const;

/**
 * `satisfies` demands an entry for every table yet keeps the exact keys of each `defaults`, which
 * `Filled` reads. So `box` may be left out of a new flashcard because it has a default here; a
 * plain type annotation would lose that.
 */
const settings = {
  profiles: { rendererAccess: read, defaults: { theme: 'light', tutorial_step: 'library_intro' } },
  universities: { rendererAccess: read, unique: [['code']] },
  terms: { rendererAccess: read, unique: [['university_id', 'year', 'semester']] },
  catalog_courses: { rendererAccess: read, unique: [['term_id', 'course_code']] },
  course_sections: {
    rendererAccess: read,
    defaults: { section_no: '' },
    unique: [['catalog_course_id', 'section_no']],
  },
  section_meetings: { rendererAccess: read },
  timetables: {
    rendererAccess: read,
    defaults: { name: 'My timetable', is_active: true },
    unique: [['user_id', 'term_id']],
  },
  courses: {
    rendererAccess: read,
    defaults: { in_timetable: true },
    unique: [['user_id', 'term_id', 'catalog_section_id']],
  },
  course_meetings: { rendererAccess: read },
  documents: { rendererAccess: edit, defaults: { page_count: 0 } },
  folders: { rendererAccess: edit },
  annotations: {
    rendererAccess: read, // the page writes marks through the working PDF alone
    defaults: { strokes: [], texts: [], highlights: [] },
    unique: [['document_id', 'page_no']],
  },
  document_notes: {
    rendererAccess: read,
    defaults: { status: 'pending', style: 'slide-by-slide' },
    unique: [['document_id', 'style']],
  },
  document_artifacts: {
    rendererAccess: read,
    defaults: { status: 'pending' },
    unique: [['document_id', 'kind']],
  },
  generated_questions: {
    rendererAccess: ['select', 'delete'],
    defaults: { question_type: 'multiple_choice', options: [] },
  },
  flashcards: {
    rendererAccess: edit,
    defaults: { box: 1, reviews: 0, lapses: 0, position: 0, starred: false, deck_title: 'Flashcards' },
  },
  question_attempts: { rendererAccess: ['select', 'insert'], defaults: { mode: 'practice' } },
  chat_messages: { rendererAccess: ['select', 'delete'] },
  past_papers: { rendererAccess: ['select', 'insert', 'delete'], defaults: { page_count: 0 } },
  llm_usage: { rendererAccess: read },
  mock_exams: {
    rendererAccess: ['select', 'delete'],
    defaults: { status: 'generating', question_types: ['multiple_choice'] },
  },
  mock_exam_sources: {
    rendererAccess: read,
    unique: [
      ['mock_exam_id', 'position'],
      ['mock_exam_id', 'document_id'],
    ],
  },
  mock_exam_papers: { rendererAccess: read, unique: [['mock_exam_id', 'position']] },
  mock_exam_questions: {
    rendererAccess: [],
    defaults: { options: [], points: 1 },
    unique: [['mock_exam_id', 'position']],
  },
  mock_exam_runs: { rendererAccess: read, defaults: { status: 'in_progress' } },
  mock_exam_answers: { rendererAccess: [], defaults: { response: '' }, unique: [['run_id', 'question_id']] },
} satisfies { [Table in TableName]: Settings<Row<Table>> };

/** The columns that a new row gets by itself. `write-row.ts` and the row rules fill those that no default names. */
type Filled<Table extends TableName> =
  | 'id'
  | (typeof timeColumns)[number]
  | (Table extends 'flashcards' ? 'deck_id' : never)
  | ((typeof settings)[Table] extends { defaults: infer Defaults } ? keyof Defaults : never)
  | { [Name in keyof Row<Table>]: null extends Row<Table>[Name] ? Name : never }[keyof Row<Table>];

/** What a new row must be given, and what it may be. */
export type NewRow<Table extends TableName> = Partial<Row<Table>> & Omit<Row<Table>, Filled<Table>>;

export interface TableSchema {
  name: TableName;
  columns: ReadonlyMap<string, Column>;
  /** The columns whose stored form differs from their value. */
  encoded: [name: string, column: Column][];
  rendererAccess: LocalQuery['action'][];
  defaults: AnyRow;
  unique: string[][];
}

// Maps, because a request may name "constructor", which every plain object has.
const schemas = new Map<string, TableSchema>();
for (const name of Object.keys(tables) as TableName[]) {
  const columns = Object.entries<Column>(tables[name]);
  // Text and numbers come back from SQLite as they went in, so `decode` visits these columns
  // alone.
  const encoded = columns.filter(([, { type }]) => type === 'json' || type === 'boolean');
  // The spread comes last so that a table's own settings replace the empty ones. Without those,
  // `folders` would have no `unique`, and `createTables` would fail on its `map`.
  schemas.set(name, {
    name,
    columns: new Map(columns),
    encoded,
    defaults: {},
    unique: [],
    ...settings[name],
  });
}

export function tableSchema(name: string): TableSchema {
  const table = schemas.get(name);
  if (!table) throw new Error('Unknown local table');
  return table;
}

export function columnOf(table: TableSchema, name: string): Column {
  const column = table.columns.get(name);
  if (!column) throw new Error('Unknown local column');
  return column;
}

/** The one way by which a request's column gets into SQL. */
export function columnName(table: TableSchema, name: string): string {
  // Called for its throw alone. Past it, the name is a key of the table's own column list, so no
  // other text from a request ends up between the quotes.
  columnOf(table, name);
  return `"${name}"`;
}

/**
 * Keeps the order given, on which `write-row.ts` relies to line up its placeholders and values.
 */
export const columnNames = (table: TableSchema, names: Iterable<string>) =>
  [...names].map((name) => columnName(table, name)).join(', ');

/**
 * `encode` and `decode` are the other half of this: `true` is stored as 1 and read back as `true`,
 * and JSON is kept as its text.
 */
const storedAs = { text: 'TEXT', json: 'TEXT', number: 'REAL', boolean: 'INTEGER' };

/**
 * A term can't be deleted while a course or timetable points to it. Elsewhere a nullable reference
 * is emptied and a required one takes its row along.
 */
function onDelete(table: TableName, { references, nullable }: Column) {
  if (references === 'terms' && (table === 'courses' || table === 'timetables')) return 'RESTRICT';
  return nullable ? 'SET NULL' : 'CASCADE';
}

/**
 * In `timetables`, a required text column `term_id` that references `terms` becomes `"term_id"
 * TEXT NOT NULL REFERENCES "terms"("id") ON DELETE RESTRICT`.
 */
function defineColumn(table: TableName, name: string, column: Column): string {
  const parts = [`"${name}"`, storedAs[column.type]];
  if (name === 'id') parts.push('PRIMARY KEY');
  else if (!column.nullable) parts.push('NOT NULL');
  if (column.references)
    parts.push(`REFERENCES "${column.references}"("id") ON DELETE ${onDelete(table, column)}`);
  return parts.join(' ');
}

/**
 * Can run on a database that is already set up. A table that exists is left as it is, so a column
 * or unique group added later doesn't reach it from here.
 */
export function createTables(db: Database): void {
  for (const table of schemas.values()) {
    const parts = [
      ...[...table.columns].map(([name, column]) => defineColumn(table.name, name, column)),
      ...table.unique.map((group) => `UNIQUE(${columnNames(table, group)})`),
    ];
    // SQLite accepts a reference to a table that doesn't exist yet, so the order of the tables
    // doesn't matter.
    db.exec(`CREATE TABLE IF NOT EXISTS "${table.name}" (${parts.join(', ')})`);
    // SQLite makes no index for a foreign key by itself. Without one, deleting a parent row, or
    // reading related rows by that key, scans the whole table.
    for (const [name, { references }] of table.columns) {
      if (references)
        db.exec(`CREATE INDEX IF NOT EXISTS "${table.name}_${name}_idx" ON "${table.name}"("${name}")`);
    }
  }
  // These three tables have no entry in `tables`, so `tableSchema` refuses their names and no
  // request can reach them through it.
  db.exec(`
    CREATE INDEX IF NOT EXISTS flashcards_deck_idx ON flashcards(deck_id);
    CREATE TABLE IF NOT EXISTS local_preferences (key TEXT PRIMARY KEY, value TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS office_originals (
      document_id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE,
      path TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS document_thumbnails (
      document_id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE,
      revision TEXT NOT NULL,
      width INTEGER NOT NULL,
      jpeg BLOB NOT NULL
    );
    PRAGMA user_version = 1;
  `);
}
