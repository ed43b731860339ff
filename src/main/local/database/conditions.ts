import type { LocalFilter, LocalQuery } from '#contracts/local-query';
import { columnName, type TableSchema } from './schema.ts';
import { encode } from './values.ts';

export interface Condition {
  sql: string;
  values: unknown[];
}

const comparisons = { eq: '=', neq: '<>', gt: '>', gte: '>=', lt: '<', lte: '<=', ilike: 'LIKE' };

function filterCondition(table: TableSchema, { column, op, value }: LocalFilter): Condition {
  const name = columnName(table, column);
  if (op === 'is' || op === 'not.is') {
    if (value !== null) throw new Error('Unsupported local null filter');
    return { sql: `${name} ${op === 'is' ? 'IS' : 'IS NOT'} NULL`, values: [] };
  }
  if (op === 'in' || op === 'not.in') {
    if (!Array.isArray(value) || value.length > 1000) throw new Error('Invalid local list filter');
    return {
      sql: `${name} ${op === 'in' ? 'IN' : 'NOT IN'} (${value.map(() => '?').join(', ')})`,
      values: value.map((item) => encode(table, column, item)),
    };
  }
  return { sql: `${name} ${comparisons[op]} ?`, values: [encode(table, column, value)] };
}

function searchCondition(table: TableSchema, expression: string): Condition {
  const terms = expression.split(',').map((term) => {
    const [, column, pattern] = /^([a-z_]+)\.ilike\.(.*)$/s.exec(term) ?? [];
    if (!column) throw new Error('Unsupported local search expression');
    return { sql: `${columnName(table, column)} LIKE ?`, pattern };
  });
  return {
    sql: `(${terms.map(({ sql }) => sql).join(' OR ')})`,
    values: terms.map(({ pattern }) => pattern),
  };
}

/** With an `owner`, only that profile's rows match. */
export function whereClause(table: TableSchema, query: LocalQuery, owner?: string): Condition {
  const conditions = query.filters.map((filter) => filterCondition(table, filter));
  if (query.or) conditions.push(searchCondition(table, query.or));
  if (owner && table.columns.has('user_id')) conditions.push({ sql: '"user_id" = ?', values: [owner] });
  const clause: Condition = { sql: '', values: [] };
  for (const { sql, values } of conditions) {
    clause.sql += `${clause.sql ? ' AND' : ' WHERE'} ${sql}`;
    clause.values.push(...values);
  }
  return clause;
}

/** Ties keep the order of insertion, in the direction of the first column. */
export function orderClause(table: TableSchema, { order }: LocalQuery): string {
  const [first] = order;
  if (!first) return '';
  const direction = (ascending: boolean) => (ascending ? 'ASC' : 'DESC');
  const keys = order.map(({ column, ascending }) => `${columnName(table, column)} ${direction(ascending)}`);
  return ` ORDER BY ${keys.join(', ')}, rowid ${direction(first.ascending)}`;
}
