// What the student was shown as done is on the disk: the database flushes it before it returns.
import { expect, test, vi } from 'vitest';
import type { DreloEvent } from '#contracts/drelo';
import { Conversations } from '../src/main/assistant/conversations.ts';
import { TutorHistory } from '../src/main/assistant/tutor/history.ts';
import { DreloStore } from '../src/main/drelo/store.ts';
import { setMaterialCategory } from '../src/main/local/filing/index.ts';
import { storeNotes } from '../src/main/study/notes/stored.ts';
import { openLocalBackend } from './local-backend.ts';

const turn = { id: 'turn', question: 'Why?', answer: { text: 'So.', citations: [], lastSyncedAt: null } };
const event = { id: 'event', courseId: 'course', sourceId: 'source', kind: 'exam', status: 'confirmed' };

function openLibrary() {
  const { database, addDocument } = openLocalBackend();
  const documentId = addDocument().id;
  const store = new DreloStore(database);
  store.replaceEvents('course', [event as DreloEvent]);
  return {
    database,
    documentId,
    store,
    conversations: new Conversations(database),
    tutor: new TutorHistory(database),
  };
}
type Library = ReturnType<typeof openLibrary>;

const notes = { style: 'short', content: 'Notes', model: 'm', method: 'v' } as const;

test.each<[string, string, (library: Library) => unknown]>([
  ['notes', 'document_notes', ({ database, documentId }) => storeNotes(database, { documentId, ...notes })],
  ['an answer', 'assistant_turns', ({ conversations }) => conversations.save('semester:2026', turn)],
  ['a new title', 'local_preferences', ({ conversations }) => conversations.update('a', { title: 'New' })],
  ['the tutor’s answer', 'tutor_turns', ({ tutor, documentId }) => tutor.save(documentId, '', turn)],
  ['a ticked deadline', 'drelo_event_completion', ({ store }) => store.setEventCompleted('event', true)],
  [
    'a category',
    'local_preferences',
    ({ database, documentId }) => setMaterialCategory(database, [], { documentId, category: 'exam' }),
  ],
])('%s: on the disk before it is shown as done', (_, table, write) => {
  const library = openLibrary();
  const { db } = library.database;
  let synchronous = 'NORMAL';
  const exec = db.exec.bind(db);
  vi.spyOn(db, 'exec').mockImplementation((sql) => {
    synchronous = /PRAGMA synchronous = (\w+)/.exec(sql)?.[1] ?? synchronous;
    return exec(sql);
  });
  const levels: string[] = [];
  db.function('note_level', () => levels.push(synchronous));
  exec(`CREATE TEMP TRIGGER written AFTER INSERT ON main.${table} BEGIN SELECT note_level(); END`);
  write(library);
  expect(levels).toEqual(['FULL']);
});
