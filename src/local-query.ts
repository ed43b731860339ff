import * as z from 'zod/mini';
import type { PlainFailure } from './failures.ts';
import { integerOf, listOf, textOf } from './fields.ts';
import type { Row, TableName } from './tables.ts';

const identifier = textOf(1, 80).check(z.regex(/^[a-z_][a-z0-9_]*$/));
const columnList = textOf(1, 200).check(z.regex(/^ *[a-z_][a-z0-9_]* *(?:, *[a-z_][a-z0-9_]* *)*$/));
const record = z.record(z.string(), z.unknown());
const flag = z._default(z.boolean(), false);

const filterSchema = z.strictObject({
  column: identifier,
  op: z.enum(['eq', 'neq', 'in', 'is', 'not.is', 'not.in', 'gt', 'gte', 'lt', 'lte', 'ilike']),
  value: z.optional(z.unknown()),
});

export const querySchema = z.strictObject({
  table: identifier,
  action: z.enum(['select', 'insert', 'upsert', 'update', 'delete']),
  select: z._default(textOf(0, 4000), '*'),
  returning: flag,
  values: z.optional(z.union([record, listOf(record, 1000)])),
  filters: z._default(listOf(filterSchema, 30), () => []),
  or: z.optional(textOf(0, 1000)),
  order: z._default(listOf(z.strictObject({ column: identifier, ascending: z.boolean() }), 8), () => []),
  limit: z.optional(integerOf(0, 50_000)),
  single: z.optional(z.enum(['one', 'maybe'])),
  count: flag,
  head: flag,
  onConflict: z.optional(columnList),
});

export type LocalQuery = z.infer<typeof querySchema>;
export type LocalFilter = z.infer<typeof filterSchema>;

/** A table query always has a code: PGRST116 when it required one row and none or several came, else LOCAL_DB or a failure's own. */
type LocalError = PlainFailure;

export type LocalResult<Data = unknown> =
  { data: Data; error: null; count?: number } | { data: null; error: LocalError; count?: undefined };

export type ExecuteQuery = (query: LocalQuery) => LocalResult | Promise<LocalResult>;

type ColumnOf<Table extends TableName> = keyof Row<Table> & string;
type Names<List> = List extends `${infer First}, ${infer Rest}` ? First | Names<Rest> : List;

/** What a selection returns. One that embeds other tables is named by its caller, with `shaped`. */
type Selected<Table extends TableName, List> = List extends '*'
  ? Row<Table>
  : Names<List> extends ColumnOf<Table>
    ? Pick<Row<Table>, Names<List>>
    : unknown;

type Written<Table extends TableName> = Partial<Row<Table>> | Partial<Row<Table>>[];
type OneOf<Data> = Data extends (infer Item)[] ? Item : never;

/** Collects one table query from chained calls, and runs it each time it is awaited. */
export class Query<Table extends TableName, Data = Row<Table>[]> implements PromiseLike<LocalResult<Data>> {
  readonly #execute: ExecuteQuery;
  #query: LocalQuery;

  constructor(table: Table, execute: ExecuteQuery) {
    this.#execute = execute;
    this.#query = querySchema.parse({ table, action: 'select' });
  }

  /** After a write, asks for the rows as they were stored. */
  select<const List extends string = '*'>(columns?: List, options: { count?: 'exact'; head?: boolean } = {}) {
    return this.#with<Selected<Table, List>[]>({
      select: columns ?? '*',
      returning: true,
      count: options.count === 'exact',
      head: options.head === true,
    });
  }

  shaped<Shape>() {
    return this.#with<Shape[]>({});
  }

  insert(values: Written<Table>) {
    return this.#with<null>({ action: 'insert', values });
  }

  upsert(values: Written<Table>, { onConflict }: { onConflict?: string } = {}) {
    return this.#with<null>({ action: 'upsert', values, onConflict });
  }

  update(values: Partial<Row<Table>>) {
    return this.#with<null>({ action: 'update', values });
  }

  delete() {
    return this.#with<null>({ action: 'delete' });
  }

  filter(column: ColumnOf<Table>, op: LocalFilter['op'], value: unknown) {
    return this.#with<Data>({ filters: [...this.#query.filters, { column, op, value }] });
  }

  eq(column: ColumnOf<Table>, value: unknown) {
    return this.filter(column, 'eq', value);
  }

  neq(column: ColumnOf<Table>, value: unknown) {
    return this.filter(column, 'neq', value);
  }

  in(column: ColumnOf<Table>, values: readonly unknown[]) {
    return this.filter(column, 'in', values);
  }

  is(column: ColumnOf<Table>, value: boolean | null) {
    return this.filter(column, 'is', value);
  }

  gt(column: ColumnOf<Table>, value: unknown) {
    return this.filter(column, 'gt', value);
  }

  gte(column: ColumnOf<Table>, value: unknown) {
    return this.filter(column, 'gte', value);
  }

  lt(column: ColumnOf<Table>, value: unknown) {
    return this.filter(column, 'lt', value);
  }

  lte(column: ColumnOf<Table>, value: unknown) {
    return this.filter(column, 'lte', value);
  }

  ilike(column: ColumnOf<Table>, pattern: string) {
    return this.filter(column, 'ilike', pattern);
  }

  /** Either `'is'` with a value, or `'in'` with a list written as `(a,b)`. */
  not(column: ColumnOf<Table>, op: string, value: unknown) {
    if (op === 'is') return this.filter(column, 'not.is', value);
    const list = op === 'in' && typeof value === 'string' ? /^\(([\w.,-]*)\)$/.exec(value)?.[1] : undefined;
    if (list === undefined) throw new Error('Unsupported local filter');
    return this.filter(column, 'not.in', list.split(',').filter(Boolean));
  }

  /** Terms of the form `column.ilike.pattern`, with commas between them. */
  or(expression: string) {
    return this.#with<Data>({ or: expression });
  }

  order(column: ColumnOf<Table>, { ascending = true }: { ascending?: boolean } = {}) {
    return this.#with<Data>({ order: [...this.#query.order, { column, ascending }] });
  }

  limit(limit: number) {
    return this.#with<Data>({ limit });
  }

  single() {
    return this.#with<OneOf<Data>>({ single: 'one' });
  }

  maybeSingle() {
    return this.#with<OneOf<Data> | null>({ single: 'maybe' });
  }

  // biome-ignore lint/suspicious/noThenProperty: awaiting a query is what runs it
  then<Fulfilled = LocalResult<Data>, Rejected = never>(
    onFulfilled?: ((result: LocalResult<Data>) => Fulfilled | PromiseLike<Fulfilled>) | null,
    onRejected?: ((reason: unknown) => Rejected | PromiseLike<Rejected>) | null,
  ): Promise<Fulfilled | Rejected> {
    const run = async () => (await this.#execute(this.#query)) as LocalResult<Data>;
    return run().then(onFulfilled, onRejected);
  }

  #with<Next>(changes: Partial<LocalQuery>): Query<Table, Next> {
    this.#query = { ...this.#query, ...changes };
    return this as unknown as Query<Table, Next>;
  }
}
