/*
 * Checks that page references in notes, flashcards, questions and exams follow their pages when
 * the PDF on disk is changed outside the store. One builder produces both the text and numbers to
 * store and the state expected later, so each check only names where the four original pages now
 * sit. Every change to the file is followed by a read through the store, and only then are the
 * rows compared.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { lecturePdf } from '../../../../test/pdfs/index.ts';
import { openStore } from '../../../../test/pdfs/store.ts';

/**
 * A null page gives an empty label and a gone target. The 2 is fixed because page two is the only
 * one the test removes.
 */
const link = (page: number | null, title = '') =>
  page ? `[slide ${page}](slide:${page}${title})` : `[](gone:2${title})`;

/** What the student has of a lecture whose four pages have these numbers now. */
const madeOf = (one: number | null, two: number | null, three: number, four: number) => ({
  notes: [
    `# Summary\n\nOf [slides ${three}-${four}](slide:${three}), above all [the heap](slide:${three}).`,
    `### Trees ${link(one)} ${link(two)}\n\nHigh ${link(two, ' "“a (b)”"')}.`,
    `### Heaps ${link(three)}\n\nLow \`a[0]\` ${link(four)}.`,
  ].join('\n\n'),
  cards: [one, two, three, four],
  question: `See ${link(three)}.`,
  exam: [two, `See ${link(four)}.`],
  pagesMarkedSince: [four],
});

test('what was made from a page leads to it, wherever other programs move it, and nowhere while it is gone', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'page-links-'));
  const { database, pdfs, addDocument, close } = openStore(userData);
  // Runs even when an expectation fails, and closes the store before deleting the directory its
  // files are in.
  onTestFinished(async () => {
    await close();
    rmSync(userData, { recursive: true });
  });
  const document_id = addDocument(await lecturePdf({ pages: 4 }), 4);
  const path = pdfs.path(document_id);
  const open = () => pdfs.execute({ action: 'read', id: document_id });
  await open();

  const { notes, cards, question, exam } = madeOf(1, 2, 3, 4);
  const user_id = database.userId;
  const asked = { user_id, question_type: 'free_response', stem: 'Why?', answer: 'So.' };
  const settings = { question_count: 1, suggested_duration_minutes: 9, difficulty: 'easy' };
  const { id: mock_exam_id } = database.mutate('mock_exams', { user_id, title: 'Midterm', ...settings });
  const ofExam = { user_id, mock_exam_id, position: 0 };
  const source = { ...ofExam, document_id, title: 'Lecture', page_count: 4 };
  const { id: source_id } = database.mutate('mock_exam_sources', source);
  const [source_page, rationale] = exam as [number, string];
  database.mutate('mock_exam_questions', { ...ofExam, ...asked, source_id, source_page, rationale });
  database.mutate('generated_questions', { ...asked, document_id, rationale: question });
  for (const [position, source_page] of cards.entries())
    database.mutate('flashcards', { user_id, document_id, front: 'Q', back: 'A', source_page, position });
  // Stores a bare label without a target and a label in Korean, yet the results are compared with
  // plain slide links, so both must have been rewritten by then.
  const content = notes.replace('[slide 4](slide:4)', '[Slide 4]').replace('[slide 2]', '[슬라이드 2]');
  database.mutate('document_notes', { document_id, status: 'done', content });
  const madeAt = '2026-03-02T00:00:00.000Z';
  // A fixed time lets the rows be selected by it below: if renumbering touched updated_at, the
  // notes would not be found and the page 3 mark would count as newer.
  database.statement('UPDATE document_notes SET updated_at = ?').run(madeAt);
  // Both were erased, the later one after the notes were made.
  database.mutate('annotations', { document_id, page_no: 3, updated_at: '2026-03-01T00:00:00.000Z' });
  database.mutate('annotations', { document_id, page_no: 4, updated_at: '2026-03-03T00:00:00.000Z' });

  const made = () => {
    const [exam] = database.rows('mock_exam_questions');
    const since = database.rows('annotations', 'WHERE updated_at > ?', [madeAt]);
    return {
      notes: database.rows('document_notes', 'WHERE updated_at = ?', [madeAt])[0]?.content,
      cards: database.rows('flashcards', 'ORDER BY position').map((card) => card.source_page),
      question: database.rows('generated_questions')[0]?.rationale,
      exam: [exam?.source_page, exam?.rationale],
      pagesMarkedSince: since.map(({ page_no }) => page_no),
    };
  };

  const original = readFileSync(path);
  const theirs = await PDFDocument.load(original);
  // Indexes start at 0, so this drops page two. Two blank pages in front then give blank, blank,
  // 1, 3, 4, which puts the old pages 1, 3 and 4 at 3, 4 and 5.
  theirs.removePage(1);
  theirs.insertPage(0);
  theirs.insertPage(0);
  writeFileSync(path, await theirs.save());
  await open();
  expect(made()).toEqual(madeOf(3, null, 4, 5));
  // With the first bytes back, page two exists again and its gone links and null numbers must
  // return to 2.
  writeFileSync(path, original);
  await open();
  expect(made()).toEqual(madeOf(1, 2, 3, 4));
});
