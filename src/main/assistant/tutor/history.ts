import { randomUUID } from 'node:crypto';
import {
  type AssistantTurnRecord,
  assistantConversationKey,
  type ConversationListEntry,
} from '#contracts/assistant';
import type { LocalDatabase } from '../../local/database/index.ts';
import { timeAfter } from '../../local/time-after.ts';
import {
  assistantMetaKey,
  listConversations,
  readMeta,
  type TurnSummary,
  turnsOf,
  turnText,
} from '../conversations.ts';

const TABLES = `
  CREATE TABLE IF NOT EXISTS tutor_turns (
    id TEXT PRIMARY KEY, document_id TEXT NOT NULL, conversation TEXT NOT NULL,
    created_at TEXT NOT NULL, data TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS tutor_conversation ON tutor_turns (document_id, conversation, created_at);`;

const metaKey = (conversationKey: string) => `tutor:meta:${conversationKey}`;

/** The tutor's conversations. A document's default conversation has the empty text as its id. */
export class TutorHistory {
  readonly #database: LocalDatabase;

  constructor(database: LocalDatabase) {
    this.#database = database;
    database.db.exec(TABLES);
  }

  save(
    documentId: string,
    conversation: string,
    turn: AssistantTurnRecord,
    time = this.#timeOfTurn(documentId),
  ): void {
    const insert = this.#database.statement('INSERT INTO tutor_turns VALUES (?, ?, ?, ?, ?)');
    this.#database.durably(() => insert.run(turn.id, documentId, conversation, time, JSON.stringify(turn)));
  }

  #timeOfTurn(documentId: string): string {
    const select = 'SELECT max(created_at) AS latest FROM tutor_turns WHERE document_id = ?';
    return timeAfter(this.#database.statement(select).get(documentId)?.latest);
  }

  /** Oldest first; with a limit, only that many of the newest. */
  history(documentId: string, conversation: string, limit = -1): AssistantTurnRecord[] {
    const select = `
      SELECT data FROM tutor_turns WHERE document_id = ? AND conversation = ?
      ORDER BY created_at DESC, rowid DESC LIMIT ?`;
    return turnsOf(this.#database.statement(select).all(documentId, conversation, limit)).reverse();
  }

  conversations(document: { id: string; title: string }): ConversationListEntry[] {
    const scope = { kind: 'document', id: document.id } as const;
    const turns = this.#database.db
      .prepare<[string], TurnSummary>(
        `SELECT conversation, created_at, ${turnText('question')} AS question
         FROM tutor_turns WHERE document_id = ? ORDER BY created_at, rowid`,
      )
      .all(document.id);
    return listConversations(turns, (id) => ({
      id: id || undefined,
      scope,
      label: document.title,
      ...readMeta(this.#database, metaKey(assistantConversationKey(scope, id))),
    }));
  }

  /** Copies, once, what was asked about a document before the tutor had a table of its own. */
  migrate(documentId: string): void {
    const database = this.#database;
    const doneKey = `tutor:migrated:${documentId}`;
    if (database.preference(doneKey)) return;
    // What a power cut takes of it is copied again.
    database.transaction(() => {
      this.#copyAssistantTurns(documentId);
      if (!database.preference(`assistant-migrated:${documentId}`)) this.#copyChatMessages(documentId);
      database.setPreference(doneKey, 'true');
    });
  }

  #copyAssistantTurns(documentId: string): void {
    const database = this.#database;
    if (!database.statement("SELECT 1 FROM sqlite_master WHERE name = 'assistant_turns'").get()) return;
    const prefix = `document:${documentId}`;
    const rows = database
      .statement("SELECT * FROM assistant_turns WHERE instr(scope || ':', ? || ':') = 1 ORDER BY rowid")
      .all(prefix);
    for (const { id, scope, created_at, data } of rows) {
      const key = String(scope);
      const meta = database.preference(assistantMetaKey(key));
      if (meta !== undefined) database.setPreference(metaKey(key), meta);
      database
        .statement('INSERT OR IGNORE INTO tutor_turns VALUES (?, ?, ?, ?, ?)')
        .run(id, documentId, key.slice(prefix.length + 1), created_at, data);
    }
  }

  /** A message that lacks its question or its answer is dropped. */
  #copyChatMessages(documentId: string): void {
    const messages = this.#database.rows(
      'chat_messages',
      'WHERE document_id = ? ORDER BY created_at, rowid',
      [documentId],
    );
    for (const [index, { role, content, created_at }] of messages.entries()) {
      const before = messages[index - 1];
      if (role !== 'assistant' || before?.role !== 'user') continue;
      const answer = { text: content, citations: [], lastSyncedAt: null };
      this.save(documentId, '', { id: randomUUID(), question: before.content, answer }, created_at);
    }
  }
}
