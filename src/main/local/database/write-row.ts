/*
 * Saves one row by building it whole, checking it and then inserting it in a single statement that
 * returns what was stored. With a conflict key, the stored row is read first, so that the checks
 * see the row as it will be after the update.
 */
import { randomUUID } from 'node:crypto';
import type { LocalDatabase } from './local-database.ts';
import { validateRow, writingRules } from './row-rules.ts';
import { type AnyRow, columnName, columnNames, type TableSchema, timeColumns } from './schema.ts';
import { encode, givenValues } from './values.ts';

/**
 * Later sources win: generated values, then the table's defaults, then those of its rules. A
 * required column that none of them fills stays absent, and `encode` throws for it unless the
 * caller gives a value.
 */
function freshRow(table: TableSchema, given: AnyRow, now: string): AnyRow {
  const row: AnyRow = {};
  for (const [name, { nullable }] of table.columns) {
    if (name === 'id') row.id = randomUUID();
    else if (timeColumns.some((one) => one === name)) row[name] = now;
    else if (nullable) row[name] = null;
  }
  return Object.assign(row, table.defaults, writingRules[table.name]?.defaults?.(given));
}

function storedRow(database: LocalDatabase, table: TableSchema, given: AnyRow, key: string[]) {
  // Comes before the null check, so an unknown key column throws even when its value is missing.
  const matches = key.map((name) => `${columnName(table, name)} = ?`).join(' AND ');
  // In SQL, `=` never matches NULL, and a unique group counts NULLs as different, so such a row
  // can't conflict.
  if (key.some((name) => (given[name] ?? null) === null)) return undefined;
  const values = key.map((name) => encode(table, name, given[name]));
  return database.read(table, `SELECT * FROM "${table.name}" WHERE ${matches}`, values)[0];
}

function onConflictClause(table: TableSchema, given: AnyRow, key: string[]): string {
  const changed = new Set(Object.keys(given));
  // The stored row keeps its id, since other rows may refer to it.
  changed.delete('id');
  if (table.columns.has('updated_at')) changed.add('updated_at');
  const changes = [...changed]
    .map((name) => columnName(table, name))
    .map((name) => `${name} = excluded.${name}`);
  // After `DO NOTHING`, a conflict returns no row, and `writeRow` throws.
  const action = changes.length ? `UPDATE SET ${changes.join(', ')}` : 'NOTHING';
  return `ON CONFLICT(${columnNames(table, key)}) DO ${action}`;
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
  const rules = writingRules[table.name];
  if (stored && rules?.keepsStored?.(stored, given)) return stored;
  const row = { ...freshRow(table, given, now), ...stored, ...given };
  // The spread may have brought along the stored row's old time.
  if (table.columns.has('updated_at')) row.updated_at = given.updated_at ?? now;
  validateRow(database, table, row);
  Object.assign(row, rules?.beforeWrite?.(row, { database, given, isInsert: !key }));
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
