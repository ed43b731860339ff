// Libraries as earlier versions left them, each a `.dump` of its database. CONTRIBUTING.md tells how to add one.
import { randomUUID } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import Sqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import { type TableName, tables } from '#contracts/tables';
import { Conversations } from '../../src/main/assistant/conversations.ts';
import { TutorHistory } from '../../src/main/assistant/tutor/history.ts';
import { DreloStore } from '../../src/main/drelo/index.ts';
import { sourceOf } from '../../src/main/drelo/source.ts';
import { importOfficeDocument } from '../../src/main/local/office/index.ts';
import { keepThumbnail } from '../../src/main/local/working-pdf/index.ts';
import { openLocalBackend, temporaryDirectory } from '../local-backend.ts';

/**
 * Saving, renaming and reading back have to use the same key, or `readAll` would find no turns.
 */
const CONVERSATION = 'semester:2026-fall';
const folder = import.meta.dirname;
/**
 * Read as the module loads, because `test.each` needs the names before any test runs.
 */
const stored = readdirSync(folder).filter((name) => name.endsWith('.sql'));
const dumpOf = (name: string) => readFileSync(join(folder, name), 'utf8');
/**
 * A dump has an INSERT INTO line for each row, so a table without rows isn't found. The space
 * after the name keeps a table from matching a longer name that begins with it.
 */
const isFilledBy = (dump: string) => (table: string) => dump.includes(`INTO ${table} `);

/**
 * All the stores work on the one database of the backend, so `rowsOf` sees what any of them has
 * written.
 */
function openLibrary(directory?: string) {
  const backend = openLocalBackend(directory);
  const { database } = backend;
  return {
    ...backend,
    store: new DreloStore(database),
    conversations: new Conversations(database),
    tutor: new TutorHistory(database),
  };
}

type Library = ReturnType<typeof openLibrary>;

/**
 * The dump is run with plain SQLite and closed before the program opens the file. That way the
 * program meets the old tables just as it would on a student's computer. The file name has to be
 * the one that the backend opens, or the test would see a new, empty library.
 */
function restore(name: string): Library {
  const directory = temporaryDirectory();
  new Sqlite(join(directory, 'mivex.sqlite')).exec(dumpOf(name)).close();
  return openLibrary(directory);
}

/** The statements that made the tables and indexes, by name. */
function layoutOf({ database }: Library): Record<string, string> {
  // Indexes that SQLite makes by itself for keys have no statement and are left out. Runs of white
  // space become one space, so the layout of the SQL text makes no difference.
  const made = database.statement('SELECT name, sql FROM sqlite_master WHERE sql IS NOT NULL').all();
  return Object.fromEntries(made.map(({ name, sql }) => [name, String(sql).replace(/\s+/g, ' ')]));
}

/**
 * Reads the tables directly, without the program's readers, so tables that those don't know are
 * included.
 */
function rowsOf({ database }: Library): Record<string, unknown[]> {
  const names = database.statement("SELECT name FROM sqlite_master WHERE type = 'table'").all();
  return Object.fromEntries(
    names.map(({ name }) => [name, database.statement(`SELECT * FROM "${name}"`).all()]),
  );
}

/**
 * Goes from parent to child, since each row needs the id of the one before. The random code keeps
 * this university apart from one that an earlier call wrote into the same library.
 */
function addTimetable({ database, user_id }: Library) {
  const university_id = database.mutate('universities', {
    code: randomUUID(),
    name_en: 'Tarvel',
    name_ko: '타르벨',
  }).id;
  // Pointing the profile at the new university also changes the `profiles` table, which the test
  // of stored libraries demands of every table.
  database.update('profiles', user_id, { university_id });
  const term_id = database.mutate('terms', { university_id, year: 2026, semester: 'fall' }).id;
  const catalog_course_id = database.mutate('catalog_courses', { term_id, course_code: 'BIO101' }).id;
  const section_id = database.mutate('course_sections', { catalog_course_id }).id;
  const hours = { day_of_week: 1, starts_at: '09:00', ends_at: '10:15' };
  database.mutate('section_meetings', { section_id, ...hours });
  const timetable_id = database.mutate('timetables', { user_id, term_id }).id;
  const course_id = database.mutate('courses', { user_id, term_id, timetable_id, title: 'Biology' }).id;
  database.mutate('course_meetings', { course_id, ...hours });
  return course_id;
}

/**
 * The folder joins the document to the course, and the rows that follow hang on the document. The
 * question comes before its attempt, which needs the question's id.
 */
function addStudyMaterial({ database, user_id, addDocument }: Library, course_id: string) {
  const folder_id = database.mutate('folders', { user_id, name: 'Lectures', course_id }).id;
  const document_id = addDocument({ folder_id }).id;
  const stroke = { id: 's', color: '#111827', size: 2, kind: 'ink', points: [{ x: 1, y: 2, pressure: 0.5 }] };
  database.mutate('annotations', { document_id, page_no: 1, strokes: [stroke] });
  const finished = { document_id, status: 'done', content: 'Cells divide.' };
  database.mutate('document_notes', finished);
  database.mutate('document_artifacts', { ...finished, kind: 'summary' });
  const question = { user_id, document_id, stem: 'What divides?', answer: 'Cells' };
  const question_id = database.mutate('generated_questions', question).id;
  database.mutate('question_attempts', { user_id, document_id, question_id, correct: true });
  database.mutate('flashcards', { user_id, document_id, front: 'Cell', back: 'Divides' });
  database.mutate('chat_messages', { user_id, document_id, role: 'user', content: 'Why?' });
  const usage = { model: 'model', input_tokens: 1, output_tokens: 1, cost_usd: 0 };
  database.mutate('llm_usage', { user_id, document_id, feature: 'notes', ...usage });
  keepThumbnail(database, { id: document_id, revision: '1', width: 1, jpeg: new Uint8Array(1) });
  return document_id;
}

/**
 * Uses a document that is already there. The exam comes first, then its sources, papers and
 * questions, and last a run with an answer to that question.
 */
function addExam({ database, user_id }: Library, document_id: string) {
  const paper = { user_id, title: 'Midterm', page_count: 1 };
  const past_paper_id = database.mutate('past_papers', { ...paper, storage_path: `${user_id}/paper.pdf` }).id;
  const exam = { title: 'Mock exam', question_count: 1, suggested_duration_minutes: 5, difficulty: 'mixed' };
  const mock_exam_id = database.mutate('mock_exams', { user_id, ...exam }).id;
  database.mutate('mock_exam_sources', { ...paper, mock_exam_id, document_id, position: 0 });
  database.mutate('mock_exam_papers', { ...paper, mock_exam_id, past_paper_id, position: 0 });
  const question = { question_type: 'free_response', stem: 'What divides?', answer: 'Cells', position: 0 };
  const question_id = database.mutate('mock_exam_questions', { user_id, mock_exam_id, ...question }).id;
  const run_id = database.mutate('mock_exam_runs', {
    user_id,
    mock_exam_id,
    timed: false,
    total_count: 1,
  }).id;
  database.mutate('mock_exam_answers', { user_id, run_id, question_id, response: 'Cells' });
}

/**
 * Each call makes a course with a new id, so it adds to what a restored library holds.
 */
function addCourseSite({ store }: Library) {
  const id = randomUUID();
  const course = {
    id,
    remoteId: 7,
    title: 'Biology',
    term: '',
    selected: true,
    lastSyncedAt: null,
    error: null,
  };
  store.saveCourse(course);
  // The loop saves one announcement twice under the same id with another title, so the second save
  // meets a source that is already stored and has changed.
  const reading = { course, origin: 'https://lms.example', now: new Date() };
  for (const title of ['Quiz', 'Quiz on Friday'])
    store.saveSources([sourceOf(reading, 'announcement', { id: 1, title })]);
  const [source] = store.sources(id);
  const event = {
    id,
    courseId: id,
    sourceId: String(source?.id),
    title: 'Quiz',
    date: '2026-10-02',
    time: null,
  };
  // The event has to exist before it can be marked as completed. `readAll` counts only completed
  // events for `drelo_event_completion`.
  store.replaceEvents(id, [{ ...event, kind: 'exam', status: 'confirmed', evidence: 'Friday', detail: '' }]);
  store.setEventCompleted(id, true);
}

/**
 * Has to leave a new or changed row in every table, even in a library that has been through it
 * before. The course comes first because the document needs it, and the exam needs the document.
 */
async function writeToEveryTable(library: Library) {
  const { conversations, tutor } = library;
  const document_id = addStudyMaterial(library, addTimetable(library));
  addExam(library, document_id);
  addCourseSite(library);
  const answer = { text: 'Cells do.', citations: [], lastSyncedAt: null };
  conversations.save(CONVERSATION, { id: randomUUID(), question: 'What divides?', answer });
  // The random part of the title makes sure that the row changes even if the conversation was
  // already there.
  conversations.update(CONVERSATION, { title: `Cells ${randomUUID()}` });
  tutor.save(document_id, '', { id: randomUUID(), question: 'What divides?', answer });
  // Stands in for the converter: the bytes come back unchanged as a PDF of one page. The file is a
  // .docx, so a call to `convertPresentation` would be a mistake and fails the test, as a call to
  // the parser does.
  const office = {
    convertOfficePdf: async (bytes: Uint8Array) => ({ bytes, pageCount: 1, text: '' }),
    convertPresentation: () => Promise.reject(new Error('Not a presentation')),
  };
  const parser = { withPdf: () => Promise.reject(new Error('One page needs no parser')) };
  const file = { action: 'import', filename: 'essay.docx', bytes: new Uint8Array(1), locale: 'en' } as const;
  const parts = { ...library, office, parser };
  await importOfficeDocument(
    parts,
    { ...file, folderId: null, courseId: null },
    new AbortController().signal,
  );
}

/** What the program's own readers find, by table. */
function readAll({ database, store, conversations, tutor }: Library): Record<string, unknown[]> {
  // Most tables are read by name through `database.rows`. Those of the course site, the assistant
  // and the tutor are read through their own stores, under the names that the tables have.
  const names = Object.keys(tables) as TableName[];
  return {
    ...Object.fromEntries(names.map((table) => [table, database.rows(table)])),
    drelo_courses: store.courses(),
    drelo_sources: store.sources(),
    drelo_event_completion: store.events().filter(({ completedAt }) => completedAt),
    assistant_turns: conversations.history(CONVERSATION),
    tutor_turns: database.rows('documents').flatMap(({ id }) => tutor.history(id, '')),
  };
}

/**
 * An entry that is missing counts as empty too.
 */
const emptyIn = (found: Record<string, unknown[]>) =>
  Object.keys(found).filter((name) => !found[name]?.length);

// With NEW_LIBRARY set, the filled library is written to that directory, from where it can be
// dumped. The first check proves that `writeToEveryTable` leaves no table out. The second fails
// once a table is in no dump with at least one row, which is the sign that a new dump is due.
test('a stored library has every table of today', async () => {
  const library = openLibrary(process.env.NEW_LIBRARY);
  await writeToEveryTable(library);
  expect(emptyIn(rowsOf(library))).toEqual([]);
  const dumps = stored.map(dumpOf);
  const isStored = (table: string) => dumps.some((dump) => isFilledBy(dump)(table));
  expect(Object.keys(rowsOf(library)).filter((table) => !isStored(table))).toEqual([]);
});

test.each(stored)('%s can be read and written', async (name) => {
  const library = restore(name);
  // After opening, an old library has to have the same tables and indexes as a new one, down to
  // the wording of their statements.
  expect(layoutOf(library)).toEqual(layoutOf(openLibrary()));
  // A library from before a table was made has nothing in it.
  expect(emptyIn(readAll(library)).filter(isFilledBy(dumpOf(name)))).toEqual([]);

  // Taken after the program has opened the library, so changes made by opening it don't count as
  // writes.
  const before = rowsOf(library);
  await writeToEveryTable(library);
  const after = rowsOf(library);
  // A table with equal rows before and after is one that the write didn't reach, or where it only
  // repeated what was there.
  const unchanged = Object.keys(after).filter((table) => isDeepStrictEqual(after[table], before[table]));
  expect(unchanged).toEqual([]);
});

// The newer version is imitated by a setting and a table that this one doesn't know. One of the
// notes belongs to a document and the other to none.
test('a library that a newer version has written to works in this one, which leaves alone what it doesn’t know', async () => {
  const directory = temporaryDirectory();
  const newer = openLibrary(directory);
  const document_id = newer.addDocument().id;
  newer.database.setPreference('a-later-setting', 'on');
  newer.database.db.exec(`
    CREATE TABLE later_notes (document_id TEXT REFERENCES documents (id) ON DELETE CASCADE, note TEXT NOT NULL);
    CREATE INDEX later_index ON later_notes (note);
    INSERT INTO later_notes VALUES ('${document_id}', 'Kept'), (NULL, 'Kept too');`);
  // Closed first, so that the library is opened from the file as at a new start.
  newer.database.close();

  const library = openLibrary(directory);
  await writeToEveryTable(library);
  expect(emptyIn(readAll(library))).toEqual([]);
  // `pluck` returns the bare text of each note instead of a row object.
  const laterNotes = () => library.database.db.prepare('SELECT note FROM later_notes').pluck().all();
  expect([library.database.preference('a-later-setting'), ...laterNotes()]).toEqual([
    'on',
    'Kept',
    'Kept too',
  ]);
  // Removing the document takes its note along through ON DELETE CASCADE, although the program
  // doesn't know the table. The note without a document stays.
  library.database.remove('documents', document_id);
  expect(laterNotes()).toEqual(['Kept too']);
});
