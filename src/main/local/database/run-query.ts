import type { LocalQuery, LocalResult } from '#contracts/local-query';
import { type Condition, orderClause, whereClause } from './conditions.ts';
import type { LocalDatabase } from './local-database.ts';
import { validateRow } from './row-rules.ts';
import { type AnyRow, columnName, type TableSchema, tableSchema } from './schema.ts';
import { parseSelection, project, type Selection } from './selection.ts';
import { encode, givenValues } from './values.ts';
import { writeRow } from './write-row.ts';

export const bad = (message: string, code = 'LOCAL_DB'): LocalResult<never> => ({
  data: null,
  error: { message, code },
});

/** A query whose names are known to exist and to be open to its caller. */
interface Plan {
  query: LocalQuery;
  table: TableSchema;
  selection: Selection;
  where: Condition;
}

function select(database: LocalDatabase, { query, table, selection, where }: Plan): AnyRow[] {
  const sql = `SELECT ${selection.columns} FROM "${table.name}"${where.sql}${orderClause(table, query)}`;
  return database.read(table, sql, where.values);
}

function insert(database: LocalDatabase, { query, table }: Plan): AnyRow[] {
  if (!query.values) throw new Error('Missing local row');
  const onConflict = query.action === 'upsert' ? (query.onConflict ?? 'id') : undefined;
  return [query.values].flat().map((values) => writeRow(database, table, values, onConflict));
}

function update(database: LocalDatabase, { query, table, where }: Plan): AnyRow[] {
  if (!query.values || Array.isArray(query.values)) throw new Error('Invalid local update');
  const changes = givenValues(query.values);
  if ('id' in changes || 'user_id' in changes) throw new Error('Cannot reassign local identity');
  if (table.columns.has('updated_at')) changes.updated_at = new Date().toISOString();
  for (const row of database.rows(table.name, where.sql, where.values))
    validateRow(database, table, { ...row, ...changes });

  const names = Object.keys(changes);
  if (!names.length) throw new Error('Empty local update');
  const assignments = names.map((name) => `${columnName(table, name)} = ?`).join(', ');
  return database.read(table, `UPDATE "${table.name}" SET ${assignments}${where.sql} RETURNING *`, [
    ...names.map((name) => encode(table, name, changes[name])),
    ...where.values,
  ]);
}

function remove(database: LocalDatabase, plan: Plan): AnyRow[] {
  const rows = select(database, plan);
  database.statement(`DELETE FROM "${plan.table.name}"${plan.where.sql}`).run(plan.where.values);
  return rows;
}

const actions = { select, insert, upsert: insert, update, delete: remove };

function answer(database: LocalDatabase, plan: Plan): LocalResult {
  const { action, limit, single, head, returning, count } = plan.query;
  const matched = actions[action](database, plan);
  const rows = limit === undefined ? matched : matched.slice(0, limit);
  // An answer, not a throw: what the query wrote stays.
  if (single && (rows.length > 1 || (single === 'one' && !rows.length)))
    return bad('Expected one local result', 'PGRST116');

  let data: unknown = null;
  if (!head && (action === 'select' || returning)) {
    const shaped = project(database, rows, plan.selection);
    data = single ? (shaped[0] ?? null) : shaped;
  }
  return count ? { data, error: null, count: matched.length } : { data, error: null };
}

export function runQuery(database: LocalDatabase, query: LocalQuery, privileged: boolean): LocalResult {
  const { action } = query;
  const table = tableSchema(query.table);
  const selection = parseSelection(table, query.select, privileged);
  if (!privileged && !table.rendererAccess.includes(action))
    throw new Error('Local operation is not permitted');
  const where = whereClause(table, query, privileged ? undefined : database.userId);
  if ((action === 'update' || action === 'delete') && !query.filters.length)
    throw new Error('Filtered mutation required');

  const plan = { query, table, selection, where };
  return action === 'select' ? answer(database, plan) : database.durably(() => answer(database, plan));
}
