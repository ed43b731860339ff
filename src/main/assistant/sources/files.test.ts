import { rmSync, writeFileSync } from 'node:fs';
import { describe, expect, test, vi } from 'vitest';
import type { AssistantScope } from '#contracts/assistant';
import type { PageAnnotations } from '#core/schemas/annotations';
import { openLocalBackend } from '../../../../test/local-backend.ts';
import { openSources, pagesIn, versionOf } from '../../../../test/open-sources.ts';
import { bytesOf } from '../../../../test/pdfs/bytes-of.ts';
import { notes } from '../../../../test/pdfs/marks.ts';
import {
  instructorAnswer,
  localAssistantSources,
  matchAssistantFiles,
  type ReadingOptions,
  readAssistantAnnotations,
  readCourseProfiles,
  readOriginalPages,
} from './index.ts';
import { labelledInstructors } from './instructors.ts';

const { signal } = new AbortController();

function openLibrary() {
  const library = openSources(openLocalBackend());
  const { parts } = library;
  const { database } = parts;
  const course_id = library.addCourse('Signals', true);
  const list = (scope: AssistantScope = library.semester, options?: ReadingOptions) =>
    localAssistantSources(parts, scope, signal, options);
  return {
    ...library,
    course_id,
    list,
    titles: async (...given: Parameters<typeof list>) => (await list(...given)).map(({ title }) => title),
    addFolder: (name: string, parent_folder_id: string | null = null) =>
      database.mutate('folders', { user_id: database.userId, course_id, name, parent_folder_id }).id,
    mark: ({ id }: { id: string }, page_no: number, marks: Partial<PageAnnotations>) =>
      database.mutate('annotations', { document_id: id, page_no, ...marks }),
  };
}

describe('the files of a scope', () => {
  test('leave out unticked courses, other folders and replaced versions, which are not even read', async () => {
    const { parts, course_id, addCourse, addLecture, addRecord, addFolder, titles, semester } = openLibrary();
    const parses = vi.spyOn(parts.parser, 'extractPdf');
    const weeks = addFolder('Weeks');
    const old = addLecture(['old'], { course_id, title: 'Old' });
    const current = addLecture(['new'], { course_id, title: 'New', folder_id: addFolder('3', weeks) });
    addRecord(course_id, 'file', { versions: [versionOf([old]), versionOf([current])] });
    addLecture(['unticked'], { course_id: addCourse('Dropped', false) });
    const ownClass = addCourse('Added by hand');

    expect(await titles()).toEqual(['Signals / Weeks / 3 / New']);
    const parsed = await Promise.all(parses.mock.calls.map(([pdf]) => bytesOf(pdf)));
    expect(parsed.map(pagesIn)).toEqual([['new']]);
    expect(await titles({ kind: 'folder', id: weeks })).toEqual(['Signals / Weeks / 3 / New']);
    expect(await titles({ kind: 'folder', id: course_id })).toEqual([]);
    expect(await titles({ kind: 'document', id: old.id })).toEqual(['Signals / Old']);
    expect(await titles(semester, { selection: { sourceIds: new Set([`document:${old.id}`]) } })).toEqual([
      'Signals / Old',
    ]);
    expect(await titles(semester, { selection: { courseIds: new Set() } })).toEqual([]);

    parts.database.remove('documents', current.id);
    expect(await titles()).toEqual(['Signals / Old']);
    addLecture(['mine'], { course_id: ownClass, title: 'Mine' });
    addLecture(['handout'], { course_id: null, title: 'Handout' });
    expect(await titles()).toEqual(['Signals / Old', 'Added by hand / Mine', 'Handout']);
    expect(await titles({ kind: 'course', id: course_id })).toEqual(['Signals / Old']);
  });

  test('keep what cannot be read as a gap, and read LMS text files', async () => {
    const { parts, course_id, addLecture, addRecord, storeFile, list, semester } = openLibrary();
    rmSync(parts.files.documentPath(addLecture(['a'], { course_id, title: 'Gone' }).storage_path));
    writeFileSync(
      parts.files.documentPath(addLecture(['b'], { course_id, title: 'Broken' }).storage_path),
      '?',
    );
    const contents = { 'notes.TXT': '정렬', 'data.csv': 'x'.repeat(1_000_001), 'report.zip': 'PK' };
    for (const [title, text] of Object.entries(contents)) {
      addRecord(course_id, 'file', { title, versions: [versionOf([], storeFile(Buffer.from(text)))] });
    }
    const seen = async (options?: ReadingOptions) =>
      (await list(semester, options)).map(({ title, text, available, contentTruncated }) =>
        [title.split(' / ').at(-1), available ? text.length : 'gone', contentTruncated && 'cut']
          .join(' ')
          .trim(),
      );
    expect(await seen()).toEqual(['Broken 0', 'notes.TXT 2', 'data.csv 1000000 cut']);
    expect(await seen({ metadataOnly: true })).toEqual([
      'Broken 0',
      'notes.TXT 0',
      'data.csv 0',
      'report.zip 0',
    ]);
    expect(await seen({ selection: { includeMissing: true } })).toEqual([
      'Gone gone',
      'Broken 0',
      'notes.TXT 2',
      'data.csv 1000000 cut',
      'report.zip 0',
    ]);
  });

  test('are found by what they were before they became documents', async () => {
    const { course_id, addLecture, addRecord, list, semester } = openLibrary();
    const deck = addLecture(['a'], { course_id, title: 'Sorting' });
    addRecord(course_id, 'file', { title: 'Sorting.PPTX', versions: [versionOf([deck])] });
    addLecture(['b'], { course_id, title: 'Heaps' });
    const files = await list(semester, { metadataOnly: true });
    const found = (query: string) =>
      matchAssistantFiles(query, files).map(({ title }) => title.split(' / ').at(-1));
    expect(['ppt', 'pdf files'].map(found)).toEqual([['Sorting'], ['Heaps']]);
  });

  test('hold the typed notes, unless the files themselves are scanned for a phrase', async () => {
    const { course_id, addLecture, mark, list, semester } = openLibrary();
    mark(addLecture(['One', 'Two'], { course_id }), 2, notes('ask Kim', 'why?').annotations);
    addLecture(['One', 'Two'], { course_id });
    const [withNotes] = await list();
    expect(withNotes?.pageTexts?.[1]?.text).toBe('Two\nStudent typed notes, page 2: ask Kim\nwhy?');

    const [scanned, copy] = await list(semester, { selection: { literalScan: true } });
    expect(scanned?.text).toBe(copy?.text);
    expect(
      await list(semester, { selection: { stopAfter: ({ text }) => text.includes('Two') } }),
    ).toHaveLength(1);
  });

  test.each([
    ['lecture 3 files', ['Intro / Lecture03', 'Lectures 3']],
    ['hash table', ['HashTables']],
    ['ha', []],
    ['5주차', ['5주차 해시'.normalize('NFD')]],
    ['해시', ['해시표', '5주차 해시'.normalize('NFD')]],
    ['4강', ['제4강 스레드']],
    ['lecture 2', []],
    ['Lecture 13 · 1–100 · revision 2', ['Lecture 13 · 1–100 · revision 2']],
  ])('are found by the words %j', (query, found) => {
    const titles = [
      'Intro / Lecture03',
      'Lectures 3',
      'Lecture 13 · 1–100 · revision 2',
      'HashTables',
      '해시표',
      '제4강 스레드',
      '5주차 해시'.normalize('NFD'),
    ];
    const files = titles.map((title) => ({ title }));
    expect(matchAssistantFiles(query, files).map(({ title }) => title)).toEqual(found);
  });
});

test('the pages of two documents are cut out, or single ones of more, and a page that cannot be used is reported', async () => {
  const { parts, course_id, addLecture, list } = openLibrary();
  addLecture(['Cover', 'Slide 12. Heaps', 'Printed page: A-3'], { course_id });
  addLecture(['Page Ⅳ', 'Page 3/20', 'Page iv'], { course_id });
  addLecture(['Slide 12'], { course_id });
  const sources = await list();
  async function read(wanted: object) {
    const problems: unknown[] = [];
    const onUnavailable = (_: unknown, error?: Error) => void problems.push(error?.message);
    const bundles = await readOriginalPages(parts, sources, { ...wanted, signal, onUnavailable });
    return [...bundles.map(({ bytes }) => pagesIn(bytes)), ...problems];
  }
  expect(await read({ question: 'page 1', request: 2 })).toEqual([['Slide 12. Heaps'], ['Page 3/20']]);
  const physicalPages = Object.fromEntries(sources.map(({ id }) => [id, [1]]));
  expect(await read({ request: { physicalPages } })).toEqual([['Cover'], ['Page Ⅳ'], ['Slide 12']]);
  expect(await read({ request: { printedLabel: 'a-3' } })).toEqual([
    ['Printed page: A-3'],
    expect.stringContaining('couldn’t identify'),
  ]);
  expect(await read({ request: { printedLabel: 'IV' } })).toContain(
    'Page label “IV” occurs on physical pages 1, 3. Which page should I use?',
  );
  await expect(readOriginalPages(parts, sources, { request: 4, signal })).rejects.toThrow(
    'which has 3 pages',
  );
});

describe('the marks of the student', () => {
  const stroke = (kind: 'ink' | 'highlight') => ({
    id: kind,
    color: 'red',
    size: 2,
    points: [],
    kind,
    createdAt: 0,
  });
  const highlight = (text: string) => ({
    id: 'h',
    text,
    color: 'red',
    rects: [{ x: 0, y: 0, width: 1, height: 1 }],
    createdAt: 0,
  });
  const drawn = 'Saved annotation overlay shown on the supplied page image.';

  test.each([
    [
      {},
      ['1 Student typed note: why?', `2 Student highlighted PDF text: LTI\n${drawn}`],
      ['Two + 2 strokes'],
    ],
    [{ kind: 'typed' }, ['1 Student typed note: why?'], []],
    [{ kind: 'handwriting' }, [`2 ${drawn}`], ['Two + 1 strokes']],
    [{ pages: [3] }, [], []],
  ] as const)('are read as text or drawn on their page: %j', async (wanted, texts, images) => {
    const { parts, course_id, addLecture, mark, list } = openLibrary();
    const lecture = addLecture(['One', 'Two', 'Three'], { course_id });
    mark(lecture, 1, notes('why?').annotations);
    mark(lecture, 2, { strokes: [stroke('ink'), stroke('highlight')], highlights: [highlight('LTI')] });
    mark(lecture, 3, notes('  ').annotations);
    const read = await readAssistantAnnotations(parts, await list(), signal, wanted);
    expect(
      read.sources.flatMap(({ pageTexts = [] }) => pageTexts.map(({ page, text }) => `${page} ${text}`)),
    ).toEqual(texts);
    expect(read.images.map(({ image }) => image)).toEqual(images);
    expect([read.truncated, read.unavailable]).toEqual([false, false]);
  });

  test('end after twelve pages, and say so when some cannot be drawn', async () => {
    const { parts, course_id, addLecture, mark, list } = openLibrary();
    for (const lecture of [1, 2].map(() => addLecture([...'abcdefg'], { course_id }))) {
      mark(lecture, 1, { strokes: [stroke('ink')] });
      for (let page = 2; page <= 7; page++) mark(lecture, page, notes('note').annotations);
    }
    vi.spyOn(parts.parser, 'withPdf').mockRejectedValueOnce(new Error('Damaged'));
    const { sources, ...flags } = await readAssistantAnnotations(parts, await list(), signal);
    expect(sources.map(({ pageTexts }) => pageTexts?.map(({ page }) => page).join(''))).toEqual([
      '234567',
      '12345',
    ]);
    expect(flags).toMatchObject({ truncated: true, unavailable: true });
  });
});

describe('who teaches a course', () => {
  test.each([
    ['Instructor: Jane Kim  Office: 301-118', ['Jane Kim']],
    ['개요  담당 교수 ● 김민수 / 이영희 ● 학점', ['김민수 / 이영희']],
    ['Professor\nElin Marwick\n담당교수：김민수', ['Elin Marwick', '김민수']],
    ['Instructor: TBA\nProfessor: See the course page\n교수명: 미정\nInstructor: jane doe', []],
    ['Teaching Assistant\nInstructor: Lee', []],
    ['Please tell the instructor: Bring Cake', []],
  ])('%j names %j', (text, names) => {
    expect(labelledInstructors(text).map(({ name }) => name)).toEqual(names);
  });

  test('is answered directly only when every source was read and they agree', async () => {
    const { parts, course_id, addRecord, addLecture } = openLibrary();
    const answer = async () =>
      instructorAnswer(await readCourseProfiles(parts, [{ id: course_id, title: 'Signals' }], signal), 'en');
    expect(await answer()).toBeUndefined();
    const record = addRecord(course_id, 'syllabus', { text: 'Instructor: Jane Kim' });
    const [old, current] = ['Instructor: Lee', 'Instructor: JANE  KIM'].map((text) =>
      addLecture([text], { course_id, title: 'Syllabus' }),
    );
    addRecord(course_id, 'file', { versions: [old, current].map((one) => versionOf(one ? [one] : [])) });
    expect(await answer()).toMatchObject({
      text: expect.stringMatching(/^Signals: \*\*Jane Kim\*\* \[1\]\n\nFrom/),
      citations: [{ sourceId: `syllabus:${record.id}` }],
    });
    for (const pages of [['Instructor: Lee'], ['Instructor: Jane Kim', '']]) {
      const doubt = addLecture(pages, { course_id, title: '강의계획서' });
      expect(await answer()).toBeUndefined();
      parts.database.remove('documents', doubt.id);
    }
  });
});
