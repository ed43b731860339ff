import { randomUUID } from 'node:crypto';
import { requestContext } from '../request-context.ts';
import type { LocalDatabase } from './local-database.ts';
import { validateRow } from './row-rules.ts';
import { type AnyRow, columnName, columnNames, type TableSchema } from './schema.ts';
import { encode, givenValues } from './values.ts';

const timeColumns = ['created_at', 'updated_at', 'due_at', 'started_at'];

function freshRow(table: TableSchema, given: AnyRow, now: string): AnyRow {
  const row: AnyRow = {};
  for (const [name, { nullable }] of table.columns) {
    if (name === 'id') row.id = randomUUID();
    else if (timeColumns.includes(name)) row[name] = now;
    else if (nullable) row[name] = null;
  }
  if (table.name === 'flashcards') row.deck_id = given.document_id;
  return Object.assign(row, table.defaults);
}

function storedRow(database: LocalDatabase, table: TableSchema, given: AnyRow, key: string[]) {
  const matches = key.map((name) => `${columnName(table, name)} = ?`).join(' AND ');
  if (key.some((name) => (given[name] ?? null) === null)) return undefined;
  const values = key.map((name) => encode(table, name, given[name]));
  return database.read(table, `SELECT * FROM "${table.name}" WHERE ${matches}`, values)[0];
}

function onConflictClause(table: TableSchema, given: AnyRow, key: string[]): string {
  const changed = new Set(Object.keys(given));
  changed.delete('id');
  if (table.columns.has('updated_at')) changed.add('updated_at');
  const changes = [...changed]
    .map((name) => columnName(table, name))
    .map((name) => `${name} = excluded.${name}`);
  const action = changes.length ? `UPDATE SET ${changes.join(', ')}` : 'NOTHING';
  return `ON CONFLICT(${columnNames(table, key)}) DO ${action}`;
}

/** While a file was being imported, the student may have moved or deleted the folder or the course that it is for. */
function existingPlace(database: LocalDatabase, { folder_id, course_id }: AnyRow): AnyRow {
  const folder = database.find('folders', String(folder_id));
  if (folder) return { course_id: folder.course_id };
  return { folder_id: null, course_id: database.find('courses', String(course_id))?.id ?? null };
}

/** Inserts one row. With `onConflict`, a stored row with the same values there takes the given ones instead. */
export function writeRow(
  database: LocalDatabase,
  table: TableSchema,
  values: AnyRow,
  onConflict?: string,
): AnyRow {
  const now = new Date().toISOString();
  const given = givenValues(values);
  const key = onConflict?.split(',').map((name) => name.trim());
  const stored = key && storedRow(database, table, given, key);
  const row = { ...freshRow(table, given, now), ...stored, ...given };
  if (table.columns.has('updated_at')) row.updated_at = given.updated_at ?? now;

  if (table.name === 'document_notes' || table.name === 'document_artifacts') {
    const isFinished = stored?.content && stored.status === 'done';
    // A later attempt that is pending or has failed must not cost the student finished material.
    if (isFinished && given.status && given.status !== 'done') return stored;
    // Material is as old as the marks that it was made from.
    if (given.status === 'done') row.updated_at = requestContext.getStore()?.sourceTime ?? row.updated_at;
  }

  validateRow(database, table, row);
  if (table.name === 'documents' && !key) Object.assign(row, existingPlace(database, row));
  const names = [...table.columns.keys()];
  const [written] = database.read(
    table,
    `INSERT INTO "${table.name}" (${columnNames(table, names)}) VALUES (${names.map(() => '?').join(', ')})
     ${key ? onConflictClause(table, given, key) : ''} RETURNING *`,
    names.map((name) => encode(table, name, row[name])),
  );
  if (!written) throw new Error('No row saved');
  return written;
}
