import { appendFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Failure } from '#contracts/failures';
import { latch } from '../../../../test/latch.ts';
import { openLocalBackend, temporaryDirectory } from '../../../../test/local-backend.ts';
import { openSources, pagesFile, versionOf } from '../../../../test/open-sources.ts';
import { textPdf } from '../../../../test/pdfs/index.ts';
import { notes } from '../../../../test/pdfs/marks.ts';
import { openStore } from '../../../../test/pdfs/store.ts';
import { TextIndex } from './index.ts';
import { extractedPageTexts } from './source.ts';

const { signal } = new AbortController();

function openLibrary() {
  const library = openSources(openLocalBackend());
  const { parser, files } = library.parts;
  const { extractPdf } = parser;
  const parses = vi.spyOn(parser, 'extractPdf');
  return {
    ...library,
    ...library.parts,
    parses,
    pathOf: ({ storage_path }: { storage_path: string }) => files.documentPath(storage_path),
    holdNextParse() {
      const [begun, released] = [latch(), latch()];
      parses.mockImplementationOnce(async (...given) => {
        begun.open();
        await released.opened;
        return extractPdf(...given);
      });
      return { begun: begun.opened, release: released.open };
    },
  };
}

test('all readers share one parse, which outlives the one who gives up', async () => {
  const { textIndex, addLecture, parses, holdNextParse } = openLibrary();
  const lecture = addLecture(['Hashing', '']);
  const parse = holdNextParse();
  const impatient = new AbortController();
  const [first, second] = [textIndex.read(lecture, impatient.signal), textIndex.read(lecture, signal)];
  impatient.abort(new Error('Stopped'));
  await expect(first).rejects.toThrow('Stopped');
  parse.release();
  expect((await second).pageTexts).toEqual([
    { page: 1, text: 'Hashing' },
    { page: 2, text: '' },
  ]);
  expect(await textIndex.read(lecture, signal)).toEqual(await second);
  expect(parses).toHaveBeenCalledOnce();
});

test('what the sync has read of a lecture is not read again', async () => {
  const { textIndex, addLecture, parses, pathOf } = openLibrary();
  const lecture = addLecture(['Never read']);
  textIndex.keep(lecture, { text: '\n[Page 1]\nHashing\n', pages: 1 }, readFileSync(pathOf(lecture)));
  await textIndex.warm();
  expect((await textIndex.read(lecture, signal)).pageTexts).toEqual([{ page: 1, text: 'Hashing' }]);
  expect(parses).not.toHaveBeenCalled();
});

test('text is never kept for a file that was replaced meanwhile, or from a damaged entry', async () => {
  const { parts, textIndex, database, addLecture, holdNextParse, pathOf } = openLibrary();
  const lecture = addLecture(['Old']);
  const parse = holdNextParse();
  const reading = textIndex.read(lecture, signal);
  await parse.begun;
  writeFileSync(pathOf(lecture), pagesFile(['Much newer']));
  parse.release();
  await expect(reading).rejects.toThrow('File changed while indexing');
  expect((await textIndex.read(lecture, signal)).text).toContain('Much newer');

  const key = `assistant-file:${lecture.id}`;
  const entry = database.preference(key) ?? '';
  database.setPreference(key, entry.slice(0, -9));
  await new TextIndex(parts).read(lecture, signal);
  expect(database.preference(key)).toBe(entry);
});

test('after an update, a question takes the text of the version before until the warm-up has read the file again', async () => {
  const { parts, textIndex, database, addLecture, holdNextParse } = openLibrary();
  const lecture = addLecture(['테이블']);
  await textIndex.warm();
  const key = `assistant-file:${lecture.id}`;
  const entry = database.preference(key) ?? '';
  database.setPreference(key, entry.replace(/"version":\d+/, '"version":0').replace('테이블', '테 이 블'));

  const updated = new TextIndex(parts);
  const parse = holdNextParse();
  const warming = updated.warm();
  await parse.begun;
  expect((await updated.read(lecture, signal)).text).toContain('테 이 블');
  parse.release();
  await warming;
  expect((await updated.read(lecture, signal)).text).toContain('테이블');
});

test('the words of a deleted lecture go with it, also where an earlier version left them', async () => {
  const { parts, textIndex, database, addLecture, addRecord } = openLibrary();
  const [kept, deleted] = [addLecture(['Hashing']), addLecture(['Withdrawn'])];
  const record = addRecord('course', 'file', { title: 'Essay.docx', versions: [versionOf([deleted])] });
  database.setPreference(`assistant-office:${record.id}`, '{"text":"Withdrawn"}');
  await textIndex.warm();
  database.setPreference('assistant-file:long-gone', '{"text":"Forgotten"}');
  database.remove('documents', deleted.id);
  new TextIndex(parts);
  const words = JSON.stringify(database.statement('SELECT * FROM local_preferences').all());
  expect([/Withdrawn|Forgotten/.test(words), /Hashing/.test(words)]).toEqual([false, true]);
  expect((await textIndex.read(kept, signal)).text).toContain('Hashing');
});

test('writing on a lecture does not have it parsed again, but a change by another program does', async () => {
  const { database, files, pdfs, addDocument, close } = openStore(temporaryDirectory());
  onTestFinished(close);
  const id = addDocument(await textPdf({ lines: ['Fourier'] }), 1);
  const lecture = { id, storage_path: `${database.userId}/${id}.pdf` };
  const extractPdf = vi.fn(async () => ({ text: '', pages: 1 }));
  const parser = { version: '1', extractPdf };
  const office = { readText: async () => '' };
  const textIndex = new TextIndex({ database, files, store: { sources: () => [] }, parser, office });
  async function write(words: string) {
    const { revision } = await pdfs.execute({ action: 'read', id });
    await pdfs.execute({ action: 'save', id, revision, page: 1, ...notes(words) });
  }

  await Promise.all([textIndex.read(lecture, signal), write('one')]);
  await write('two');
  await textIndex.warm();
  expect(extractPdf).toHaveBeenCalledTimes(1);

  appendFileSync(pdfs.path(id), '% theirs');
  await write('three');
  await textIndex.warm();
  expect(extractPdf).toHaveBeenCalledTimes(2);
});

test('a synced deck, whose pages are pictures, is read from the slide text of its record', async () => {
  const { textIndex, addLecture, addRecord } = openLibrary();
  const pictures = (count: number) => addLecture(Array(count).fill(''));
  const [replaced, first, second, enlarged] = [pictures(2), pictures(100), pictures(2), pictures(3)];
  const slide = (page: number) => `[ppt/slides/slide${page}.xml]\n[Page ${page}]\nSlide ${page}`;
  const hidden = '[ppt/slides/slide0.xml]\nThe solutions';
  const hundred = Array.from({ length: 100 }, (_, index) => slide(index + 1));
  addRecord('course', 'file', {
    title: 'Sorting.PPTX',
    text: [slide(102), hidden, ...hundred, slide(101)].join('\n\n'),
    versions: [versionOf([replaced]), versionOf([first, second])],
  });
  const text = [slide(1), slide(2)].join('\n\n');
  addRecord('course', 'file', { title: 'Heaps.pptx', text, versions: [versionOf([enlarged])] });

  const pagesOf = async (lecture: typeof first) =>
    (await textIndex.read(lecture, signal)).pageTexts.map(({ page, text }) => `${page}: ${text}`);
  expect((await pagesOf(first)).at(-1)).toBe('100: Slide 100');
  expect(await pagesOf(second)).toEqual(['1: Slide 101', '2: Slide 102']);
  // No text is better than that of another page.
  expect(await pagesOf(replaced)).toEqual(['1: ', '2: ']);
  expect(await pagesOf(enlarged)).toEqual(['1: ', '2: ', '3: ']);
});

test('the warm-up passes missing and unreadable files, and leaves the second attempt to a question', async () => {
  const { textIndex, addLecture, parses, pathOf } = openLibrary();
  const [gone, broken, sound] = [addLecture(['a']), addLecture(['b']), addLecture(['c'])];
  rmSync(pathOf(gone));
  writeFileSync(pathOf(broken), 'not a lecture');
  await textIndex.warm();
  await textIndex.warm();
  await textIndex.read(sound, signal);
  expect(parses).toHaveBeenCalledTimes(2);
  await expect(textIndex.read(broken, signal)).rejects.toThrow();
  expect(parses).toHaveBeenCalledTimes(3);
});

test('an unreadable file is parsed again at a later start only if it or the parser has changed', async () => {
  const { parts, addLecture, parses, parser, pathOf } = openLibrary();
  const lecture = addLecture(['a']);
  parses.mockRejectedValue(new Failure('pdfDamaged'));
  const start = (version = '1') => new TextIndex({ ...parts, parser: { ...parser, version } }).warm();
  for (const begin of [start, start, () => start('2'), () => start('2')]) await begin();
  expect(parses).toHaveBeenCalledTimes(2);
  writeFileSync(pathOf(lecture), pagesFile(['Replaced']));
  await start('2');
  expect(parses).toHaveBeenCalledTimes(3);
});

test('a file that failed after a long time holds up no further question for some minutes', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const { textIndex, addLecture, parses } = openLibrary();
  const lecture = addLecture(['Hashing']);
  parses.mockImplementationOnce(async () => {
    vi.advanceTimersByTime(20_000);
    throw new Error('Too complex');
  });
  for (const _ of [1, 2]) await expect(textIndex.read(lecture, signal)).rejects.toThrow('Too complex');
  expect(parses).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(15 * 60_000);
  expect((await textIndex.read(lecture, signal)).text).toContain('Hashing');
});

test('only a whole line marks a page, and one that is out of range still ends the page before', () => {
  const text = '[Page 1]\nsee [Page 2]\n[Page 0]\nlost\n[Page 2]\r\ntwo\n[Page 3]\nthree';
  expect(extractedPageTexts(text, 2)).toEqual([
    { page: 1, text: 'see [Page 2]' },
    { page: 2, text: 'two' },
  ]);
});
