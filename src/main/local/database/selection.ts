// Selections such as "id, title, terms(year), flashcards(count)": columns, and rows of related tables.
import type { LocalDatabase } from './local-database.ts';
import { type AnyRow, columnName, columnNames, type TableSchema, tableSchema } from './schema.ts';

const DEEPEST_RELATION = 4;

interface Field {
  name: string;
  /** The column that holds the value, or the key to the related rows. */
  column: string;
  /** Reads the related rows of all keys in one query, and returns the field's value for each key. */
  related?: (database: LocalDatabase, keys: unknown[]) => (key: unknown) => unknown;
}

export interface Selection {
  /** What to read, as SQL. */
  columns: string;
  /** Absent when the rows can be returned as they are read. */
  fields?: Field[];
}

function selectionParts(text: string): string[] {
  const parts: string[] = [];
  let start = 0;
  let depth = 0;
  for (const { 0: mark, index } of `${text},`.matchAll(/[(),]/g)) {
    if (mark === '(') depth++;
    else if (mark === ')' && --depth < 0) break;
    else if (mark === ',' && depth === 0) {
      parts.push(text.slice(start, index).trim());
      start = index + 1;
    }
  }
  if (depth !== 0) throw new Error('Invalid local selection');
  return parts;
}

function referenceTo(target: TableSchema, from: TableSchema) {
  return [...from.columns].find(([, { references }]) => references === target.name)?.[0];
}

// Shared by all rows that have no related ones: thousands of documents have no notes or cards.
const noRows: AnyRow[] = [];
const countOfNone = [{ count: 0 }];

function countsOf(sql: string): Field['related'] {
  return (database, keys) => {
    const rows = database.statement(sql).all(JSON.stringify(keys));
    const counts = new Map(rows.map(({ link, count }) => [link, [{ count }]]));
    return (key) => counts.get(key) ?? countOfNone;
  };
}

/** One row where they are found by their id, otherwise a list. */
function rowsOf(
  table: TableSchema,
  selection: Selection,
  { key, from }: { key: string; from: string },
): Field['related'] {
  const sql = `SELECT ${selection.columns}, ${columnName(table, key)} ${from}`;
  return (database, keys) => {
    const rows = database.read(table, sql, [JSON.stringify(keys)]);
    const groups = new Map<unknown, AnyRow[]>();
    for (const [index, shaped] of project(database, rows, selection).entries()) {
      const owner = rows[index]?.[key];
      const group = groups.get(owner);
      if (group) group.push(shaped);
      else groups.set(owner, [shaped]);
    }
    return (each) => (key === 'id' ? (groups.get(each)?.[0] ?? null) : (groups.get(each) ?? noRows));
  };
}

function parseRelation(
  table: TableSchema,
  name: string,
  inner: string,
  privileged: boolean,
  depth: number,
): Field {
  const other = tableSchema(name);
  if (!privileged && !other.rendererAccess.includes('select'))
    throw new Error('Local relation is not permitted');
  const ownKey = referenceTo(other, table);
  const otherKey = ownKey ? 'id' : referenceTo(table, other);
  if (!otherKey) throw new Error('Unknown local relation');

  const link = columnName(other, otherKey);
  const from = `FROM "${other.name}" WHERE ${link} IN (SELECT value FROM json_each(?))`;
  const related =
    inner.trim() === 'count'
      ? countsOf(`SELECT ${link} AS link, count(*) AS count ${from} GROUP BY ${link}`)
      : rowsOf(other, parse(other, inner, privileged, depth + 1), { key: otherKey, from });
  return { name, column: ownKey ?? 'id', related };
}

function parse(table: TableSchema, text: string, privileged: boolean, depth: number): Selection {
  if (depth > DEEPEST_RELATION) throw new Error('Local relation depth exceeded');
  if (text.trim() === '*') return { columns: '*' };
  const fields = selectionParts(text).map((part): Field => {
    const [, name, inner = ''] = /^([a-z_]+)\((.*)\)$/s.exec(part) ?? [];
    return name ? parseRelation(table, name, inner, privileged, depth) : { name: part, column: part };
  });
  return { columns: columnNames(table, new Set(fields.map(({ column }) => column))), fields };
}

/** Throws where the selection names what doesn't exist, or what the caller may not read. */
export const parseSelection = (table: TableSchema, text: string, privileged: boolean) =>
  parse(table, text, privileged, 0);

/** Shapes rows that hold at least the selection's `columns`. */
export function project(database: LocalDatabase, rows: AnyRow[], { fields }: Selection): AnyRow[] {
  if (!fields) return rows;
  const readers = fields.map(({ name, column, related }) => {
    const lookUp = related?.(
      database,
      rows.map((row) => row[column]),
    );
    return { name, column, lookUp };
  });
  return rows.map((row) => {
    const shaped: AnyRow = {};
    for (const { name, column, lookUp } of readers) shaped[name] = lookUp ? lookUp(row[column]) : row[column];
    return shaped;
  });
}
