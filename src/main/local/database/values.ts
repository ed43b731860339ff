import { type AnyRow, columnOf, type TableSchema } from './schema.ts';

const LONGEST_TEXT = 10_000_000;

/** A value as its column stores it. */
export function encode(table: TableSchema, name: string, value: unknown): string | number | null {
  const { type, nullable } = columnOf(table, name);
  if (value === null || value === undefined) {
    if (nullable) return null;
    throw new Error(`Missing ${name}`);
  }
  if (type === 'json') return JSON.stringify(value);
  if (type === 'boolean' && typeof value === 'boolean') return Number(value);
  if (type === 'number' && typeof value === 'number' && Number.isFinite(value)) return value;
  if (type === 'text' && typeof value === 'string' && value.length <= LONGEST_TEXT) return value;
  throw new Error(`Invalid ${name}`);
}

/** Turns a row fresh from SQLite into the program's values, in place. */
export function decode(table: TableSchema, row: AnyRow): AnyRow {
  for (const [name, { type }] of table.encoded) {
    const stored = row[name];
    if (stored !== null && stored !== undefined)
      row[name] = type === 'json' ? JSON.parse(String(stored)) : Boolean(stored);
  }
  return row;
}

/** Without the fields that are undefined: those count as not given. */
export const givenValues = (values: AnyRow): AnyRow =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined));
