// A conversation is stored as its turns, and one preference that says how it was renamed, pinned or deleted.
import * as z from 'zod';
import {
  type AssistantScope,
  type AssistantTurnRecord,
  assistantScopeKey,
  assistantScopeSchema,
  type ConversationListEntry,
} from '#contracts/assistant';
import { finderOf } from '#shared/search';
import { storedJson } from '../local/checked.ts';
import type { LocalDatabase } from '../local/database/index.ts';
import { timeAfter } from '../local/time-after.ts';

const TITLE_LENGTH = 72;

const TABLES = `
  CREATE TABLE IF NOT EXISTS assistant_turns (
    id TEXT PRIMARY KEY, scope TEXT NOT NULL, created_at TEXT NOT NULL, data TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS assistant_scope ON assistant_turns (scope, created_at);`;

const metaSchema = z
  .object({ title: z.string(), pinned: z.boolean(), deleted: z.boolean() })
  .partial()
  .catch({});

export type ConversationMeta = z.infer<typeof metaSchema>;

/** What a turn must have to be shown. */
const turnSchema = z.object({
  id: z.string(),
  question: z.string(),
  answer: z.object({
    text: z.string(),
    citations: z.array(z.object({ sourceId: z.string(), title: z.string() })),
  }),
});

export const assistantMetaKey = (conversationKey: string) => `assistant-meta:${conversationKey}`;

export const readMeta = (database: LocalDatabase, key: string): ConversationMeta =>
  storedJson(metaSchema, database.preference(key)) ?? {};

/** A damaged turn is left out, so that the rest of its conversation still opens. */
export const turnsOf = (rows: { data?: unknown }[]) =>
  rows
    .map(({ data }) => storedJson(z.unknown(), String(data)))
    .filter((turn): turn is AssistantTurnRecord => turnSchema.safeParse(turn).success);

/** SQL for a text of a stored turn. The database picks it out, since the excerpts beside it are far longer. */
export const turnText = (path: string) => `iif(json_valid(data), data ->> '$.${path}', NULL)`;

export interface TurnSummary {
  conversation: string;
  created_at: string;
  question: string | null;
  answer?: string | null;
}

type Heading = ConversationMeta & Pick<ConversationListEntry, 'id' | 'scope' | 'label'>;

/** Takes the turns oldest first. Lists the pinned conversations first, then the newest. */
export function listConversations(
  turns: TurnSummary[],
  headingOf: (conversation: string) => Heading | undefined,
  query = '',
): ConversationListEntry[] {
  const conversations = new Map<string, TurnSummary[]>();
  for (const turn of turns) {
    const own = conversations.get(turn.conversation) ?? [];
    own.push(turn);
    conversations.set(turn.conversation, own);
  }
  const isFound = finderOf(query);
  const entries = [...conversations].flatMap(([conversation, own]) => {
    const heading = headingOf(conversation);
    if (!heading || heading.deleted) return [];
    const { id, scope, label, pinned = false } = heading;
    const opening = own.find(({ question }) => question)?.question ?? label;
    const title = heading.title ?? String(opening).replace(/\s+/g, ' ').slice(0, TITLE_LENGTH);
    const said = own.flatMap(({ question, answer }) => [question ?? '', answer ?? '']);
    if (query && !isFound(title, label, ...said)) return [];
    const [createdAt = '', updatedAt = ''] = [own[0]?.created_at, own.at(-1)?.created_at];
    return { id, title, scope, label, createdAt, updatedAt, pinned };
  });
  return entries.sort(
    (one, other) => Number(other.pinned) - Number(one.pinned) || other.updatedAt.localeCompare(one.updatedAt),
  );
}

/** The course assistant's conversations, each under its `assistantConversationKey`. */
export class Conversations {
  readonly #database: LocalDatabase;

  constructor(database: LocalDatabase) {
    this.#database = database;
    database.db.exec(TABLES);
  }

  history(key: string): AssistantTurnRecord[] {
    const select = 'SELECT data FROM assistant_turns WHERE scope = ? ORDER BY created_at, rowid';
    return turnsOf(this.#database.statement(select).all(key));
  }

  save(key: string, turn: AssistantTurnRecord, now = new Date()): void {
    const insert = this.#database.statement(
      'INSERT INTO assistant_turns (id, scope, created_at, data) VALUES (?, ?, ?, ?)',
    );
    const before = this.#database.statement('SELECT max(created_at) AS latest FROM assistant_turns');
    this.#database.durably(() =>
      insert.run(turn.id, key, timeAfter(before.get()?.latest, now), JSON.stringify(turn)),
    );
  }

  /** Deleting only hides a conversation, so that it can be brought back. */
  update(key: string, changes: ConversationMeta): void {
    const stored = readMeta(this.#database, assistantMetaKey(key));
    const { title = stored.title, pinned = stored.pinned, deleted = stored.deleted } = changes;
    this.#database.setPreference(assistantMetaKey(key), JSON.stringify({ title, pinned, deleted }));
  }

  list(scope?: AssistantScope, query = ''): ConversationListEntry[] {
    const turns = this.#database.db
      .prepare<{ scope: string | null }, TurnSummary>(
        `SELECT scope AS conversation, created_at, ${turnText('question')} AS question,
           ${turnText('answer.text')} AS answer
         FROM assistant_turns WHERE @scope IS NULL OR instr(scope || ':', @scope || ':') = 1`,
      )
      .all({ scope: scope ? assistantScopeKey(scope) : null })
      .sort((one, other) => one.created_at.localeCompare(other.created_at));
    return listConversations(turns, (key) => this.#heading(key), query);
  }

  #heading(key: string): Heading | undefined {
    const [kind, value, id] = key.split(':');
    const scope = assistantScopeSchema.safeParse(
      kind === 'semester' ? { kind, term: value } : { kind, id: value },
    ).data;
    if (!scope || scope.kind === 'document') return undefined;
    return { id, scope, label: this.#label(scope), ...readMeta(this.#database, assistantMetaKey(key)) };
  }

  #label(scope: AssistantScope): string {
    if (scope.kind === 'semester') return scope.term.replace('-', ' ');
    if (scope.kind === 'folder') return this.#database.find('folders', scope.id)?.name ?? scope.id;
    return this.#database.find('courses', scope.id)?.title ?? scope.id;
  }
}
