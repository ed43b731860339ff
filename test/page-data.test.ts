// The page's data layer against the real database and file store.
import { readdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { LocalFileRequest } from '#contracts/local-client';
import type { LocalQuery } from '#contracts/local-query';
import { EMPTY_PAGE_ANNOTATIONS } from '#core/schemas/annotations';
import { deleteDocument as deleteStoredDocument } from '../src/main/local/services/index.ts';
import { type MarksRequest, PdfRecords } from '../src/main/local/working-pdf/records.ts';
import { loadPageAnnotations } from '../ui/data/annotations.ts';
import { createDocuments, deleteDocument, documents, listDocuments } from '../ui/data/documents.ts';
import { flashcardStore } from '../ui/data/flashcards.ts';
import { listPastPapers, uploadPastPaper } from '../ui/data/past-papers.ts';
import { loadNotes, loadWeakTopics, recordQuestionAttempt } from '../ui/data/study-records.ts';
import { loadTermsWithCourses, resolveSelectedTerm } from '../ui/data/terms.ts';
import { idleSync, openLocalBackend } from './local-backend.ts';

vi.hoisted(() => {
  const events = new EventTarget();
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events));
  vi.stubGlobal('dispatchEvent', events.dispatchEvent.bind(events));
});

function openPage() {
  const backend = openLocalBackend();
  const records = new PdfRecords(backend.database);
  const mivexLocal = {
    query: async (query: LocalQuery) => backend.database.execute(query),
    files: async (request: LocalFileRequest) => backend.files.execute(request),
    pdf: async (request: MarksRequest) => records.marks(request),
    service: async ({ data }: { data: { id: string } }) =>
      deleteStoredDocument({ ...backend, sync: idleSync() }, data),
  };
  vi.stubGlobal('window', { mivexLocal });
  const stored = () =>
    readdirSync(backend.files.directory, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ name }) => name);
  return { ...backend, stored };
}

const part = (name: string, content = '%PDF') => ({ file: new File([content], name), pageCount: 9 });
const titles = (list: { title: string }[]) => list.map(({ title }) => title);

test('imported parts are listed in their order, under composed titles, and the kept list follows', async () => {
  const { user_id } = openPage();
  expect(await documents.load({ force: true })).toEqual([]);
  const names = ['Lecture.pdf', 'Lecture (2).PDF', '한글.pdf'.normalize('NFD'), '.pdf'];
  await createDocuments(
    names.map((name) => part(name)),
    user_id,
  );
  expect(titles(await documents.load())).toEqual(['Lecture', 'Lecture (2)', '한글', 'Untitled']);
});

test('an import whose second part fails leaves nothing behind', async () => {
  const { user_id, stored } = openPage();
  await expect(createDocuments([part('a.pdf'), part('b.pdf', '')], user_id)).rejects.toThrow('oversized');
  expect([stored(), await listDocuments()]).toEqual([[], []]);
});

test('a deleted document takes all its files along, but none while its row cannot go', async () => {
  const { user_id, database, files, stored } = openPage();
  const [gone, kept] = await createDocuments([part('gone.pdf'), part('kept.pdf')], user_id);
  if (!gone || !kept) throw new Error('Nothing was imported.');
  const pdf = files.documentPath(`${user_id}/${gone.id}.pdf`);
  writeFileSync(`${pdf}.original.pdf`, 'first');
  writeFileSync(`${dirname(pdf)}/${kept.id}.pdf.previous.pdf`, 'previous');
  files.write('slides', `${user_id}/${gone.id}/page-1.jpg`, new Uint8Array(1));
  await uploadPastPaper(part('2025.pdf').file, user_id, gone.id, 2);

  database.db.exec("CREATE TRIGGER refuse BEFORE DELETE ON documents BEGIN SELECT RAISE(ABORT, 'full'); END");
  await expect(deleteDocument(gone.id)).rejects.toThrow('full');
  expect([stored().length, titles(await listPastPapers(gone.id))]).toEqual([6, ['2025']]);

  database.db.exec('DROP TRIGGER refuse');
  await deleteDocument(gone.id);
  expect(stored().sort()).toEqual([`${kept.id}.pdf`, `${kept.id}.pdf.previous.pdf`]);
  expect(database.rows('past_papers')).toEqual([]);
});

test('a damaged mark harms no other', async () => {
  const { database, addDocument } = openPage();
  const { id } = addDocument();
  const box = { id: 'a', x: 1, y: 2, color: '#000', fontSize: 14, text: 'kept' };
  const stroke = (...points: unknown[]) => ({
    id: 'b',
    color: '#000',
    size: 1,
    points,
    kind: 'ink',
    createdAt: 0,
  });
  const marks = { ...EMPTY_PAGE_ANNOTATIONS, texts: [box] };
  const store = (page_no: number) => database.mutate('annotations', { document_id: id, page_no, ...marks });
  store(1);
  database.db.exec(`UPDATE annotations SET strokes = '{}', texts = json_insert(texts, '$[#]', '{"id":7}')`);

  store(2);
  expect(await Promise.all([1, 2].map((page) => loadPageAnnotations(id, page)))).toEqual([marks, marks]);

  const whole = stroke({ x: 1, y: 2, pressure: 1 });
  const strokes = [null, whole, stroke(null), stroke({ x: 1, y: 2 }), stroke({ x: 1, y: 2, pressure: '1' })];
  database.db.prepare('UPDATE annotations SET strokes = ?').run(JSON.stringify(strokes));
  const loaded = await loadPageAnnotations(id, 1);
  expect(loaded.strokes).toEqual([whole, stroke({ x: 1, y: 2, pressure: 0.5 })]);
  expect(await loadPageAnnotations(id, 1)).toBe(loaded);
});

test('notes name the pages that were marked after they were made', async () => {
  const { database, addDocument } = openPage();
  const { id: document_id } = addDocument({ page_count: 9 });
  database.mutate('document_notes', { document_id, status: 'done', content: 'Notes' });
  database.db.exec("UPDATE document_notes SET updated_at = '2026-10-01T09:59:00.000Z'");
  for (const [page_no, time] of [
    [6, '10:01:00'],
    [2, '09:58:00'],
    [4, '09:59:30'],
  ] as const) {
    database.mutate('annotations', { document_id, page_no });
    database.db.exec(
      `UPDATE annotations SET updated_at = '2026-10-01T${time}.000Z' WHERE page_no = ${page_no}`,
    );
  }
  expect(await loadNotes(document_id)).toMatchObject({ content: 'Notes', stale: true, stalePages: [4, 6] });
  expect(await loadNotes(document_id, 'grouped-by-topic')).toBeNull();
});

test('a deleted card comes back as it was, and the weakest topic stands first', async () => {
  const { user_id: userId, addDocument } = openPage();
  const { id: documentId } = addDocument();
  const content = { front: 'Q', back: 'A', hint: null, topic: 'B', sourcePage: 2 };
  const { id } = await flashcardStore.insertFlashcard(
    { userId, documentId, deckId: documentId, deckTitle: 'Deck', position: 0 },
    content,
  );
  await flashcardStore.saveFlashcardReview(id, {
    box: 3,
    dueAt: '2027-01-01T00:00:00Z',
    reviews: 4,
    lapses: 1,
  });
  const before = await flashcardStore.listFlashcards(documentId);
  await flashcardStore.deleteFlashcard(id);
  for (const card of before) await flashcardStore.restoreFlashcard(userId, documentId, card);
  expect(await flashcardStore.listFlashcards(documentId)).toEqual(before);
  expect(await listDocuments()).toMatchObject([{ cardCount: 1, questionCount: 0 }]);

  const attempt = { userId, documentId, questionId: null, difficulty: null, mode: 'practice' };
  for (const [topic, correct] of [
    ['B', true],
    ['A', true],
    ['A', false],
    [null, false],
  ] as const) {
    await recordQuestionAttempt({ ...attempt, topic, correct });
  }
  expect(await loadWeakTopics(documentId)).toMatchObject([
    { topic: 'A', accuracy: 0.5 },
    { topic: 'B', accuracy: 1 },
  ]);
});

test('an old course brings its term into the list, and an address finds that term', async () => {
  const { database, user_id } = openPage();
  const { id: university_id } = database.mutate('universities', { code: 'X', name_en: 'X', name_ko: 'X' });
  const term = database.mutate('terms', { university_id, year: 2024, semester: 'spring' });
  const course = database.mutate('courses', { user_id, term_id: term.id, title: 'Optics' });

  const list = await loadTermsWithCourses({ force: true });
  expect(list.map(({ id }) => id).slice(-3)).toEqual(['2025-spring', '2025-winter', '2024-spring']);
  const semesters = { terms: list, drelo: { courses: [], events: [] } };
  const termOf = (search: object, termId: string | null = null, during = '2024-spring') =>
    resolveSelectedTerm(semesters, search, { termId, during }, '2026-10-01').termId;
  expect([
    termOf({ course: course.id, term: '2025-fall' }),
    termOf({ course: course.id }),
    termOf({ term: '2025-fall' }),
    termOf({ term: term.id }),
    termOf({ term: 'all' }, '2024-spring'),
    termOf({}, '2025-fall'), // which has no courses
    termOf({}, 'gone'),
  ]).toEqual(['2024-spring', '2024-spring', '2025-fall', ...Array(4).fill('2024-spring')]);
});

test('a term that was looked at is kept until the next semester, and a class of the student’s own hides none', async () => {
  const { database, user_id } = openPage();
  const { id: university_id } = database.mutate('universities', { code: 'X', name_en: 'X', name_ko: 'X' });
  const add = (year: number, semester: 'winter' | 'spring' | 'fall', title: string) => {
    const term_id = database.mutate('terms', { university_id, year, semester }).id;
    return database.mutate('courses', { user_id, term_id, title }).id;
  };
  add(2027, 'winter', 'Skiing');
  add(2026, 'spring', 'Logic');
  const optics = { id: add(2026, 'fall', 'Optics'), term: '', selected: true } as never;
  const semesters = {
    terms: await loadTermsWithCourses({ force: true }),
    drelo: { courses: [optics], events: [] },
  };
  const shown = (today: string, during = '2026-fall') => {
    const remembered = { termId: '2026-spring', during };
    const { termId, courses } = resolveSelectedTerm(semesters, {}, remembered, today);
    return [termId, ...courses.map(({ title }) => title)];
  };
  expect([shown('2026-10-10'), shown('2026-10-10', '2026-spring'), shown('2027-01-10', '')]).toEqual([
    ['2026-spring', 'Logic'],
    ['2026-fall', 'Optics'],
    ['2026-fall', 'Optics', 'Skiing'],
  ]);
});
