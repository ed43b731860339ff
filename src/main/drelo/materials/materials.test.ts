/*
 * Drives the import of course files end to end, from an upload on a simulated course site to the
 * rows, files and records that a pass leaves behind. A test opens its own student, uploads bytes
 * or edits a listed file, runs passes or asks for a download, then compares documents, source
 * records, stored files and download counts. Faults are queued with `answerNext`, so they must be
 * in place before the pass or download that should meet them. The program and the real parser are
 * shared by the tests, while the student, with database and folder, is disposed of when its test
 * ends.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { afterAll, assert, expect, test, vi } from 'vitest';
import { DRELO_ORIGIN } from '#contracts/build-settings';
import { Failure } from '#contracts/failures';
import { startProgram } from '../../../../test/desktop/test-program.ts';
import { openSync, type Readers } from '../../../../test/open-sync.ts';
import * as pdfs from '../../../../test/pdfs/index.ts';
import { notes } from '../../../../test/pdfs/marks.ts';
import { lookAt } from '../../../../test/pdfs/other-reader.ts';
import { brokenOff } from '../../../../test/stand-ins/index.ts';
import { materialCategories, setMaterialCategory } from '../../local/filing/index.ts';
import { parserPages, pdfParser } from '../../local/parser/index.ts';
import { deleteDocument } from '../../local/services/index.ts';
import { finishNotedFiles } from '../../local/unfinished-files.ts';

const program = await startProgram({ byAddress: true });
// `await using` at this level would end the program as soon as the module had loaded, before a
// test had run, so the disposal waits for `afterAll`.
afterAll(() => program[Symbol.asyncDispose]());

/**
 * This parser itself is never altered. A test that breaks parsing does so on the copy made in
 * `openCourse`, and can take a working method back from here.
 */
const realParser = pdfParser(parserPages('dist/renderer', program.desktop), '1');
const MIB = 2 ** 20;
const bytesOf = (text: string) => new TextEncoder().encode(text);
/**
 * Page n reads "Sheet n.", so a text or a split part shows which pages it came from: a part that
 * begins with "Sheet 101." is the second hundred.
 */
const numberedPdf = (length: number) =>
  pdfs.textPdf(...Array.from({ length }, (_, index) => ({ lines: [`Sheet ${index + 1}.`] })));

/** A connected student whose one course has no files yet. The converters fail until a test says otherwise. */
async function openCourse() {
  // With these defaults, an Office file is downloaded and kept but gets a warning in place of
  // slides or a PDF. A test that wants a conversion has to give the mock a resolved value first.
  const office = {
    convertOfficePdf: vi
      .fn<Readers['office']['convertOfficePdf']>()
      .mockRejectedValue(new Error('Install it.')),
    convertPresentation: vi.fn<Readers['office']['convertPresentation']>().mockRejectedValue(new Error()),
  };
  // A shallow copy, so replacing `extractPdf`, `withPdf` or `version` in one test can't reach
  // `realParser` or the next test.
  const parser = { ...realParser };
  const keepText = vi.fn();
  const student = await openSync({ readers: { parser, office, keepText } });
  const { lms, requests } = student.outside;
  const [site] = lms.courses;
  assert(site);
  // Emptied before the student enrols, so download and file counts include nothing but what the
  // test uploads.
  site.lists.files = [];
  await student.enrol();
  // Looks the record up anew at each call, because a pass may save a changed one. A test that
  // wants to compare before and after must hold on to the earlier result.
  const source = (name: string) => {
    const found = student.sync.store.sources().find(({ title }) => title === name);
    assert(found, name);
    return found;
  };
  const root = student.files.directory;
  // The helpers are added to the student itself and not to a new object, so `await using` still
  // finds its disposal.
  return Object.assign(student, {
    office,
    parser,
    keepText,
    source,
    // `more` overrides what the site lists, such as `size` or `locked_for_user`, so the listed
    // size can differ from the real bytes. The entry that comes back can be edited later to rename
    // or lock the file.
    upload: (name: string, bytes: Uint8Array, more = {}) => lms.upload(site, name, bytes, more),
    /** As the library lists them. */
    documents: () => student.database.rows('documents', 'ORDER BY created_at DESC, rowid DESC'),
    // Recursive, because an Office file lies in a folder of its own under its original name. The
    // folders themselves are not counted.
    storedFiles: () =>
      readdirSync(root, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()),
    // Counts requests for file contents, including those answered with a fault. Questions about a
    // file under `/api/v1/files/` have another address and are left out.
    downloads: () => requests.filter(({ url }) => url.startsWith(`${DRELO_ORIGIN}/files/`)).length,
    // Not a plain getter: it runs a whole pass and then gives the error of the one course. Two
    // calls are two passes, which the download counts below depend on.
    courseError: async () => (await student.pass()).courses[0]?.error,
    // Sends the date and size that are on record now, as a student does who agrees to what the
    // screen shows. If the site has changed the file since, the request is refused.
    download(name: string) {
      const { id, updatedAt, sizeBytes } = source(name);
      return student.sync.download({ sourceId: id, updatedAt, sizeBytes });
    },
  });
}

// Runs with both ways a site may treat a replacement, under a new file id or the old one. The
// outcome has to be the same, since versions are told apart by the hash of their bytes.
test.each([
  ['a new id', false],
  ['the same id', true],
])('a lecture replaced under %s is a new version, and the old one can return', async (_, keepsFileIds) => {
  await using student = await openCourse();
  student.outside.lms.keepsFileIds = keepsFileIds;
  const first = await numberedPdf(3);
  student.upload('Week 3.pdf', first);
  await student.pass();
  await student.pass();
  // Two passes but one download: an unchanged file is not fetched again.
  expect([student.downloads(), student.storedFiles().length]).toEqual([1, 1]);

  // 230 pages become parts of 100, 100 and 30. They share one date and are written last part
  // first, so part 1 has the highest rowid and leads the list. The older "Week 3" keeps its title,
  // because a revision number is given when a document is written and not changed later.
  student.upload('Week 3.pdf', await numberedPdf(230));
  await student.pass();
  expect(student.documents().map(({ title, page_count }) => [title, page_count])).toEqual([
    ['Week 3 · 1–100 · revision 2', 100],
    ['Week 3 · 101–200 · revision 2', 100],
    ['Week 3 · 201–230 · revision 2', 30],
    ['Week 3', 3],
  ]);
  // Versions are kept oldest first, so `one` is the 3-page file and `two` the 230-page one.
  const [one, two] = student.source('Week 3.pdf').versions;

  // The hash of these bytes is already known, so the old version moves to the end of the list and
  // no document is added: 3 parts and the first lecture are still 4. The source's text has to go
  // back as well, or a search would find the replaced pages.
  student.upload('Week 3.pdf', first);
  await student.pass();
  expect(student.documents()).toHaveLength(4);
  expect(student.source('Week 3.pdf')).toMatchObject({
    versions: [two, one],
    text: expect.stringMatching(/\[Page 3\]\nSheet 3\.\n$/),
  });
});

// `part` is a position in the library's list. 120 pages give 1–100 and 101–120, so position 1 is
// the part that starts with "Sheet 101.". At position 0 the test deletes nothing.
test.each([
  [3, 0, 'Sheet 1.'],
  [120, 1, 'Sheet 101.'],
])(
  'of %i pages, a file lost from the disk comes back with its marks, but no part that was deleted',
  async (pages, part, words) => {
    await using student = await openCourse();
    const { workingPdf, database } = student;
    student.upload('Week 3.pdf', await numberedPdf(pages));
    await student.pass();
    const id = student.documents()[part]?.id ?? '';
    const { revision } = await workingPdf.execute({ action: 'read', id });
    // The mark is saved before the file is lost, and needs the revision that the read has just
    // given.
    await workingPdf.execute({ action: 'save', id, revision, page: 1, ...notes('Mine') });
    // Deletes part 1–100 and keeps 101–120, so the restore has to tell a part without a record,
    // which stays away, from a part whose record has lost its file.
    if (part) database.remove('documents', student.documents()[0]?.id ?? '');
    const before = student.documents();

    // The file goes and its row stays. That makes this a restore under the same id and path, not
    // an import, which is why the rows must equal `before` afterwards.
    rmSync(workingPdf.path(id));
    await student.pass();
    expect(student.documents()).toEqual(before);
    expect(lookAt(readFileSync(workingPdf.path(id))).text).toContain(words);
    // The restored file must pass for the one that the student marked. Seen as an outside change,
    // it would put the marks in doubt; here page 1 still waits to have its mark embedded.
    expect(await workingPdf.execute({ action: 'read', id })).toMatchObject({
      externalChanges: false,
      pagesToEmbed: [1],
    });
    expect(database.rows('annotations')).toMatchObject([{ texts: [{ text: 'Mine' }] }]);
  },
);

// One page gives a single document, 120 pages give two. Removing the last title therefore tests
// both a lecture deleted whole and one deleted in part.
test.each([1, 120])('of %i pages, a deleted lecture stays away until the student wants it', async (pages) => {
  await using student = await openCourse();
  const { database, files } = student;
  const remove = (title: string) => {
    const id = student.documents().find((document) => document.title === title)?.id ?? '';
    deleteDocument({ database, files, sync: student.sync }, { id });
  };
  const titles = () => student.documents().map(({ title }) => title);
  const file = student.upload('Week 3.pdf', await numberedPdf(pages));
  await student.pass();
  const whole = titles();
  const [last = ''] = whole.slice(-1);

  // The bytes are unchanged and nobody has asked for them, so a pass must leave the gap alone.
  remove(last);
  await student.pass();
  expect(titles()).toEqual(whole.slice(0, -1));
  // Asking for the file lets the missing part come back, while a part that is still there is not
  // stored twice. The returned row has a newer rowid and may be listed elsewhere, hence the sorted
  // comparison.
  await student.download('Week 3.pdf');
  await student.sync.idle();
  expect(titles().sort()).toEqual(whole.sort());

  for (const title of whole) remove(title);
  // Renamed, it is still what the student has deleted.
  Object.assign(file, { display_name: 'Week 03.pdf', updated_at: new Date().toISOString() });
  // The new name and date make the file look changed, but its hash is that of the newest version,
  // whose documents were deleted. Two passes check that it doesn't come back later either.
  await student.pass();
  await student.pass();
  expect([titles(), student.storedFiles(), await student.courseError()]).toEqual([[], [], null]);
  const records = 'SELECT data FROM drelo_sources UNION SELECT data FROM drelo_history';
  // Deleting a lecture must also take its text out of the current and the past source records.
  expect(JSON.stringify(database.statement(records).all())).not.toContain('Sheet 1.');

  // New bytes are a new version, so they arrive in spite of the deletion. The title says revision
  // 2 because the deleted version is still on record.
  student.upload('Week 03.pdf', await numberedPdf(2));
  await student.pass();
  expect(titles()).toEqual(['Week 03 · revision 2']);
});

test('odd files are kept as what they are, broken ones say so, and none of them fails the course', async () => {
  await using student = await openCourse();
  const pdf = await numberedPdf(1);
  // Puts a foreign header before a real PDF, so finding a PDF somewhere inside the bytes is not
  // enough to make a lecture of them. "Junk first.PDF" below is the opposite case and does become
  // a document.
  const archive = (header: string) => Buffer.concat([bytesOf(header), pdf]);
  const broken =
    'This file was uploaded damaged or empty. It will be downloaded once your teacher has replaced it.';
  // A file that is kept has one version with no documents; a refused one has no version at all, so
  // a later upload starts from nothing.
  const kept = (text = '') => ({ versions: [{ documentIds: [] }], error: null, text });
  const refused = (error: string) => ({ versions: [], error });
  // Tests two things at once: a name that tries to leave its folder, and one that is too long. The
  // bytes are a PDF, yet the name decides and the file is stored as a Hangul file.
  const longName = `../${'가'.repeat(100)}.hwp`;
  const files: [string, Uint8Array, object][] = [
    ['Slides.zip', archive('PK\x03\x04'), kept()],
    ['Slides.tar', archive('slides.pdf\0\0'), kept()],
    ['windows.txt', Uint8Array.of(0xb0, 0xad, 0xc0, 0xc7), kept('강의')],
    ['mac.py', bytesOf('# 강의'), kept('# 강의')],
    [longName, pdf, kept()],
    ['Zipped.pdf', archive('PK\x03\x04'), refused(broken)],
    ['Page.pdf', bytesOf('<title>Sign in</title>'), refused(broken)],
    ['Cut.pdf', pdfs.unreadablePdf(), refused(broken)],
    ['empty.py', new Uint8Array(), refused(broken)],
    [
      'Secret.pdf',
      await pdfs.userPasswordPdf(),
      { ...kept(), error: expect.stringMatching(/^Downloaded\. .*password/) },
    ],
    ['No extension', pdf, { error: null }],
    ['Junk first.PDF', await pdfs.junkBeforeHeaderPdf(), { error: null }],
  ];
  for (const [name, bytes] of files) student.upload(name, bytes);
  student.upload('Locked.pdf', pdf, { locked_for_user: true });

  // The second pass must not change a record. The count after it is 12 files fetched once and
  // Secret.pdf, which has a warning, once more: 13. Refused files are not fetched again, nor is
  // Locked.pdf at all.
  for (const pass of ['first', 'second']) {
    expect(await student.courseError(), pass).toBeNull();
    for (const [name, , record] of files) expect(student.source(name), name).toMatchObject(record);
  }
  // Again only those with a warning, which may read better at a second try.
  expect(student.downloads()).toBe(files.length + 1);
  student.upload('Cut.pdf', pdf);
  await student.pass();
  expect(student.source('Cut.pdf').error).toBeNull();
  expect(student.source('Locked.pdf')).toMatchObject(refused('This material is locked in Drelo.'));
  expect(student.documents().map(({ title }) => title)).toEqual(['Junk first', 'No extension', 'Cut']);
  const stored = student.storedFiles().map(({ name }) => name);
  // Nine are the five kept files, Secret.pdf and the three that became documents. Zipped.pdf,
  // Page.pdf, empty.py and Locked.pdf leave nothing on the disk.
  expect(stored).toHaveLength(9);
  // The `../` is gone and 100 syllables are cut to 80, but the extension survives, without which
  // Finder could not tell what opens the file.
  expect(stored).toContain(`${'가'.repeat(80)}.hwp`);
});

// The last row sends the same bytes as Cut.pdf above, with another outcome. There they were what
// the teacher had uploaded; here the site holds a good file, so the course reports an error and
// the next pass tries again.
test.each([
  ['breaks off', brokenOff, 'Could not reach Drelo.'],
  ['is a sign-in page', () => new Response('<title>Sign in</title>'), 'Drelo returned a page instead'],
  ['ends early', () => new Response(pdfs.unreadablePdf()), 'This file is damaged'],
])(
  'a download that %s fails its course, stores nothing, and the next pass mends it',
  async (_, fault, line) => {
    await using student = await openCourse();
    const pdf = await numberedPdf(1);
    student.upload('First.pdf', pdf);
    student.upload('Second.pdf', pdf);
    // The fault is used up by the first request to the file host, which is for First.pdf.
    // Second.pdf must still arrive in that pass, so one file is stored.
    student.outside.answerNext('inscloudgate.net', fault);
    expect(await student.courseError()).toContain(`First.pdf: ${line}`);
    expect(student.storedFiles()).toHaveLength(1);
    expect(await student.courseError()).toBeNull();
    expect(student.documents()).toHaveLength(2);
  },
);

test('a sign-in page is never taken for a file, but a web page of the teacher’s is one', async () => {
  await using student = await openCourse();
  const page = '<!DOCTYPE html><title>Sign in</title>';
  student.upload('Page.html', bytesOf(page));
  student.upload('Data.zip', bytesOf('PK, and then some data'));
  // Page.html and this answer have the same bytes. The page is accepted for the file that really
  // is a web page and refused for Data.zip, whose id has to be the one in this address.
  student.outside.answerNext('inscloudgate.net/5001', () => new Response(page));
  expect(await student.courseError()).toContain('Data.zip: Drelo sent something other than course data.');
  expect(student.source('Data.zip').versions).toEqual([]);
  expect(await student.courseError()).toBeNull();
  expect(student.source('Data.zip').versions).toHaveLength(1);
  expect(student.source('Page.html').versions).toHaveLength(1);
});

test('a file that is listed but refused fails no course, and comes once it is open', async () => {
  await using student = await openCourse();
  student.upload('Copied.pdf', await numberedPdf(1));
  // Unlike a broken connection, a 404 concerns this file alone: it is noted on the source, the
  // course stays without error, and the next pass asks again.
  student.outside.answerNext('inscloudgate.net', () => new Response(null, { status: 404 }));
  expect(await student.courseError()).toBeNull();
  expect(student.source('Copied.pdf').error).toContain('404');
  expect(await student.courseError()).toBeNull();
  expect(student.documents()).toHaveLength(1);
});

test('a file with a warning is read a second time, a third only by another parser, and a failed try changes nothing', async () => {
  await using student = await openCourse();
  const pdf = await numberedPdf(2);
  // Text extraction fails while the PDF can still be stored, so the lecture is saved with a
  // warning and no text.
  student.parser.extractPdf = () => Promise.reject(new Error('The text is too much.'));
  student.upload('Scan.pdf', pdf);
  student.upload('Deck.pptx', bytesOf('PK deck'));
  await student.pass();
  const records = () => [student.source('Scan.pdf'), student.source('Deck.pptx')];
  const warned = records();
  expect(warned.map(({ error }) => error?.slice(0, 22))).toEqual([
    'Downloaded. Text index',
    'Downloaded. PowerPoint',
  ]);

  // Spoils the deck's second download. The scan's second try does arrive, but the same parser
  // fails on it again.
  student.outside.answerNext(
    `inscloudgate.net/${warned[1]?.remoteId}`,
    () => new Response('Sign in, please'),
  );
  expect([await student.courseError(), await student.courseError()]).toEqual([null, null]);
  expect(records()).toEqual(warned);
  // The first pass fetched both files, the second fetched both again, and the third fetched
  // neither: 2 + 2 + 0.
  expect(student.downloads()).toBe(4);
  await student.restart();
  await student.pass();
  expect(student.downloads()).toBe(5); // the deck: its second download was no file

  // The new version number is what earns the scan a third try; a parser that works but has the old
  // number would not be given the file.
  Object.assign(student.parser, { version: '2', extractPdf: realParser.extractPdf });
  student.office.convertPresentation.mockResolvedValue({ bytes: pdf, pageCount: 2, text: 'Slides' });
  await student.restart();
  await student.pass();
  expect(records()).toMatchObject([
    { error: null, text: expect.stringContaining('Sheet 2') },
    { error: null, text: 'Slides', versions: [{}] },
  ]);
  expect(student.documents().map(({ title }) => title)).toEqual(['Deck', 'Scan']);
});

// `runs` is how many program runs fail before the parser is mended, and `version` is the one that
// it then has. The engine failure recovers under the same version, the slow PDF needs version 2.
test.each([
  ['pdfEngineFailed', 'in the next run', 1, realParser.version],
  ['pdfTooSlow', 'later by another parser alone', 3, '2'],
] as const)('after %s, a lecture is tried again %s, not at each pass', async (code, _, runs, version) => {
  await using student = await openCourse();
  student.upload('Maps.pdf', await numberedPdf(1));
  const fail = () => Promise.reject(new Failure(code));
  Object.assign(student.parser, { extractPdf: fail, withPdf: fail });
  // Each run makes two passes, and the second must not download. Over three runs the count goes 1,
  // 2, 2: one more try after the first restart, then none until the parser changes.
  for (let run = 1; run <= runs; run++) {
    await student.pass();
    await student.pass();
    expect([student.downloads(), student.source('Maps.pdf').failure?.code]).toEqual([Math.min(run, 2), code]);
    await student.restart();
  }
  Object.assign(student.parser, { ...realParser, version });
  expect(await student.courseError()).toBeNull();
  expect(student.documents()).toHaveLength(1);
});

test('one damaged page costs a lecture no other page’s text', async () => {
  await using student = await openCourse();
  student.upload('Week 3.pdf', await pdfs.damagedPagePdf());
  expect(await student.courseError()).toBeNull();
  // Page 2 keeps its heading with nothing under it, so Page 3 is still numbered 3.
  const text = '\n[Page 1]\nOne\n\n[Page 2]\n\n\n[Page 3]\nThree\n';
  expect(student.source('Week 3.pdf')).toMatchObject({ error: null, text });
  const [{ id, storage_path } = {}] = student.documents();
  // The text is handed over once, for the document that has as many pages as the whole PDF. A
  // lecture split into parts has no such document.
  expect(student.keepText.mock.calls).toEqual([
    [{ id, storage_path }, { text, pages: 3 }, expect.any(Uint8Array)],
  ]);
});

test('a scan returns when the teacher goes back to it, though it has no text', async () => {
  await using student = await openCourse();
  const scan = await numberedPdf(2);
  const unreadable = () => Promise.reject(new Error('The text is too much.'));
  // The scan, a replacement, then the scan again. An empty text must not be taken for a missing
  // version, and the reader is set before each upload because a returning file is read anew.
  for (const [bytes, extractPdf] of [
    [scan, unreadable],
    [await numberedPdf(3), realParser.extractPdf],
    [scan, unreadable],
  ] as const) {
    student.parser.extractPdf = extractPdf;
    student.upload('Week 3.pdf', bytes);
    expect(await student.courseError()).toBeNull();
  }
  const { text, error, versions } = student.source('Week 3.pdf');
  expect([text, error?.slice(0, 22)]).toEqual(['', 'Downloaded. Text index']);
  // The newest version must point to the 2-page document, not to the 3-page one that came between.
  const shown = student.documents().find(({ id }) => id === versions.at(-1)?.documentIds[0]);
  expect(shown?.page_count).toBe(2);
});

test('a large file waits, and comes only at the size that the student has agreed to', async () => {
  await using student = await openCourse();
  // The listed sizes are wrong on purpose. Film.zip is held back by its listing alone. Data.zip
  // claims 1 MiB, is fetched, turns out to be 21 MiB and then waits with its true size on record,
  // so there is one download in two passes.
  student.upload('Film.zip', new Uint8Array(1), { size: 101 * MIB });
  student.upload('Data.zip', new Uint8Array(21 * MIB), { size: MIB });
  await student.pass();
  expect(await student.courseError()).toBeNull();
  expect(student.downloads()).toBe(1);
  expect(student.source('Data.zip')).toMatchObject({ downloadDeferred: true, sizeBytes: 21 * MIB });
  await expect(student.download('Film.zip')).rejects.toThrow('larger than 100 MB');
  await student.download('Data.zip');
  await student.sync.idle();
  expect(student.source('Data.zip')).toMatchObject({ downloadDeferred: false, versions: [{}] });

  student.upload('Film.zip', new Uint8Array(22 * MIB));
  // The record still has the old size, so the student has agreed to another file than the one now
  // there. After the refusal the record is up to date, and the same call agrees to 22 MiB.
  await expect(student.download('Film.zip')).rejects.toThrow('This file changed.');
  await student.sync.idle();
  await student.download('Film.zip');
  expect(student.storedFiles()).toHaveLength(2);
});

test.each([
  ['without internet', brokenOff, 'Check your internet connection'],
  ['from a busy site', () => new Response('<p>Maintenance</p>'), 'Try again in a few minutes.'],
])('a download %s leaves the next try to the student', async (_, answer, words) => {
  await using student = await openCourse();
  student.upload('Data.zip', new Uint8Array(21 * MIB));
  await student.pass();
  // Meets the question about the file that comes before its contents. The 21 MiB keep the pass
  // from fetching the file, so the fault falls on the student's own request.
  student.outside.answerNext('/api/v1/files/', answer);
  await expect(student.download('Data.zip')).rejects.toThrow(words);
});

test('a download with an expired key asks for a new one', async () => {
  await using student = await openCourse();
  student.upload('Data.zip', new Uint8Array(21 * MIB));
  await student.pass();
  const refused = () => new Response(null, { status: 401 });
  for (const address of ['/api/v1/files/', '/profile']) student.outside.answerNext(address, refused);
  await expect(student.download('Data.zip')).rejects.toThrow('Drelo did not accept your API token.');
});

test('a large lecture that was locked for a while is a new version only if it was replaced', async () => {
  await using student = await openCourse();
  // The size stays the same in both states, so locking and unlocking changes nothing else about
  // the file.
  const lock = (isLocked: boolean) => ({ size: 21 * MIB, locked_for_user: isLocked });
  const file = student.upload('Book.pdf', await numberedPdf(1), lock(false));
  await student.pass();
  await student.download('Book.pdf');
  await student.sync.idle();
  const downloaded = student.source('Book.pdf');
  Object.assign(file, lock(true));
  await student.pass();
  expect(student.source('Book.pdf')).toMatchObject({ available: false, error: expect.any(String) });
  Object.assign(file, lock(false));
  await student.pass();
  // Equal to the whole record from before the lock: no new version, no error left over, and no
  // second wait for a file that the student already has.
  expect(student.source('Book.pdf')).toEqual(downloaded);

  // This one is replaced while locked, so once open it has to wait for the student like any large
  // new file.
  const successor = student.upload('Book.pdf', await numberedPdf(2), lock(true));
  await student.pass();
  Object.assign(successor, lock(false));
  await student.pass();
  expect(student.source('Book.pdf')).toMatchObject({ downloadDeferred: true });
});

test.each([
  ['waits', { size: 21 * MIB }],
  ['did not arrive', {}],
])('a new version that %s is not forgotten while it is locked', async (_, more) => {
  await using student = await openCourse();
  student.upload('Week 3.pdf', await numberedPdf(1));
  await student.pass();
  const file = student.upload('Week 3.pdf', await numberedPdf(2), more);
  if (!('size' in more)) student.outside.answerNext('inscloudgate.net', brokenOff);
  // The pass while open learns of the new version but doesn't get it, the locked pass must not
  // drop it, and the last one, open again, can fetch it. A large file still needs the student's
  // request after that.
  for (const locked_for_user of [false, true, false]) {
    Object.assign(file, { locked_for_user });
    await student.pass();
  }
  if ('size' in more) await student.download('Week 3.pdf');
  expect(student.documents().map(({ title }) => title)).toContain('Week 3 · revision 2');
});

test('however a replacement arrives, the lecture stays one file, with the category that the student chose', async () => {
  await using student = await openCourse();
  const { database, outside } = student;
  const versions = () => student.documents().map(({ title }) => title);
  const { id: firstId } = student.upload('Week 3.pdf', await numberedPdf(1));
  await student.pass();
  const documentId = student.documents()[0]?.id ?? '';
  // Set by hand on the first document, so that the end of the test can tell whether the choice
  // followed the lecture through its replacements.
  setMaterialCategory(database, student.sync.store.sources(), { documentId, category: 'exam' });

  student.upload('Week 3.pdf', await numberedPdf(2), { locked_for_user: true });
  await student.pass();
  expect(versions()).toEqual(['Week 3']);

  // Replaced while it was locked, and the program ends before the download.
  const { id } = student.upload('Week 3.pdf', await numberedPdf(3));
  const stopped = new Promise<void>((resolve) =>
    outside.answerNext(`inscloudgate.net/${id}`, () => {
      // Resolving with the promise of `stop()` makes `stopped` wait until the stop is complete.
      // The download itself is never answered, so a stop that waited for it would hang here.
      resolve(student.sync.stop());
      return new Promise(() => {});
    }),
  );
  student.sync.start(true);
  await stopped;
  await student.restart();
  // The interrupted download must leave no version behind; the next pass then imports it as
  // revision 2.
  expect(student.source('Week 3.pdf').versions).toHaveLength(1);
  expect(await student.courseError()).toBeNull();
  expect(versions()).toEqual(['Week 3 · revision 2', 'Week 3']);

  // The new file arrives before the site tells what it replaces.
  outside.answerNext(`/api/v1/files/${id}`, brokenOff);
  student.upload('Week 3.pdf', await numberedPdf(4));
  // The replacement is already listed, but the question about the old id fails, so this pass can't
  // connect the two. The next pass has to join them into one source.
  expect(await student.courseError()).toContain('Attachment');
  expect(await student.courseError()).toBeNull();

  const files = student.sync.store.sources().filter(({ kind }) => kind === 'file');
  // Three versions, with 1, 3 and 4 pages. The 2-page file was replaced while it was locked and
  // never downloaded.
  expect(files).toMatchObject([{ title: 'Week 3.pdf', available: true, versions: { length: 3 } }]);
  // An id from before the replacements still leads to the present source, so older references to
  // the lecture hold.
  expect(student.sync.store.currentSource(`${files[0]?.courseId}:file:${firstId}`)).toBe(files[0]);
  expect(files[0]?.remoteId).not.toBe(String(firstId));
  const newest = files[0]?.versions.at(-1)?.documentIds[0] ?? '';
  expect(database.find('documents', newest)?.page_count).toBe(4);
  const categories = materialCategories(database, files);
  expect(categories[newest]).toMatchObject({ category: 'exam', manual: true });
});

test('a Word file is converted when the student asks, from the very bytes that were downloaded', async () => {
  await using student = await openCourse();
  student.upload('Guide.docx', bytesOf('PK guide'));
  await student.pass();
  const { id: sourceId, versions } = student.source('Guide.docx');
  const { hash = '', path = '' } = versions[0] ?? {};
  const convert = (versionHash = hash) =>
    student.sync.convertOffice({ sourceId, versionHash, locale: 'ko' }, new AbortController().signal);

  // A hash that isn't the newest version's is refused, so a student never converts another file
  // than the one shown.
  await expect(convert('0'.repeat(64))).rejects.toThrow('파일에 새 버전이 있어요.');
  await expect(convert()).rejects.toThrow('Install it.');
  writeFileSync(student.files.documentPath(path), 'PK edited');
  await expect(convert()).rejects.toThrow('파일이 변경됐어요.');
  // Writing the downloaded bytes back is enough to be accepted again, so the check is on the
  // contents and not on the file's date.
  writeFileSync(student.files.documentPath(path), 'PK guide');
  student.office.convertOfficePdf.mockResolvedValue({ bytes: await numberedPdf(2), pageCount: 2 });
  await convert();
  // The second request and the pass after it must neither add a document nor replace the converted
  // text. The version keeps its hash and path, since the Word file is still the original.
  await convert();
  await student.pass();
  expect(student.documents()).toMatchObject([{ title: 'Guide', page_count: 2 }]);
  expect(student.source('Guide.docx')).toMatchObject({
    versions: [{ hash, path }],
    text: expect.stringContaining('Sheet 2'),
  });
});

test('an import that the database refuses, or that is killed, leaves no file', async () => {
  await using student = await openCourse();
  const { database, files } = student;
  student.upload('Book.pdf', await numberedPdf(250));
  // Parts are written last first, so the refused row for 1–100 comes after those for 201–250 and
  // 101–200. Those two rows and the files already stored have to be undone as well.
  database.db.exec(`CREATE TRIGGER refuse BEFORE INSERT ON documents WHEN NEW.title LIKE '%1–100'
    BEGIN SELECT RAISE(ABORT, 'No room.'); END`);
  expect(await student.courseError()).toBe('Book.pdf: No room.');
  expect([student.documents(), student.storedFiles(), student.source('Book.pdf').versions]).toEqual([
    [],
    [],
    [],
  ]);

  // The next start finds things as they are while the PDF is being split.
  student.parser.withPdf = async () => {
    // The counts travel out in the error's message, which the pass reports. One file, the
    // original, is on the disk before the clean-up and none after it.
    const before = student.storedFiles().length;
    finishNotedFiles({ database, files });
    throw new Error(`${before} before, ${student.storedFiles().length} after`);
  };
  expect(await student.courseError()).toBe('Book.pdf: 1 before, 0 after');
});

test('quitting does not wait for a download that the student has asked for', async () => {
  await using student = await openCourse();
  student.upload('Film.mp4', bytesOf('A film'));
  await student.pass();
  const stopped = new Promise<void>((resolve) =>
    student.outside.answerNext('inscloudgate.net', () => {
      resolve(student.sync.stop());
      return new Promise(() => {});
    }),
  );
  // Both promises must settle although the site never answers: the student's request is rejected
  // as aborted, and the stop runs to its end.
  await expect(student.download('Film.mp4')).rejects.toThrow('aborted');
  await stopped;
});
