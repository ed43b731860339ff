import { appendFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { DreloSource } from '#contracts/drelo';
import { idleSync, openLocalBackend } from '../../../test/local-backend.ts';
import { deleteDocument, deletePastPaper } from './services/index.ts';
import { endImportsWithRows, finishNotedFiles, noteImport } from './unfinished-files.ts';

function openLibrary() {
  const backend = openLocalBackend();
  const { database, files, user_id, addDocument } = backend;
  const sources: DreloSource[] = [];
  const sync = idleSync();
  const parts = { database, files, sync: { ...sync, store: { ...sync.store, sources: () => sources } } };
  const stored = () => readdirSync(join(files.directory, 'documents', user_id)).sort();
  const pathOf = (name: string) => `${user_id}/${name}`;

  /** As the page does it: the file first, and its row in a request of its own. */
  function upload(name: string) {
    const request = { bucket: 'documents', action: 'upload', path: pathOf(name), bytes: new Uint8Array(9) };
    expect(files.execute(request, (path, bytes) => noteImport(database, path, bytes)).error).toBeNull();
    return { storage_path: request.path, title: name };
  }
  return {
    ...parts,
    sources,
    stored,
    upload,
    writeOn: (name: string) => appendFileSync(files.documentPath(pathOf(name)), 'handwriting'),
    import(name: string) {
      const { id } = addDocument(upload(name));
      endImportsWithRows(database);
      return id;
    },
    attach: (document_id: string, name: string) =>
      database.mutate('past_papers', { user_id, document_id, page_count: 1, ...upload(name) }).id,
    deleteDocument: (id: string) => deleteDocument(parts, { id }),
    deletePastPaper: (id: string) => deletePastPaper(parts, { id }),
    /** From here on, the program is as good as killed before it removes a file. */
    kill() {
      vi.spyOn(console, 'error').mockReturnValue();
      vi.spyOn(files, 'removeDocument').mockImplementation(() => {
        throw new Error('Killed');
      });
    },
    /** The names of the files after the next start. */
    restart() {
      vi.restoreAllMocks();
      finishNotedFiles(parts);
      expect(database.rows('documents').filter((row) => !files.hasDocument(row.storage_path))).toEqual([]);
      expect(database.statement("SELECT * FROM local_preferences WHERE key GLOB 'unfin*'").all()).toEqual([]);
      return stored();
    },
  };
}

type Library = ReturnType<typeof openLibrary>;

test.each<[string, string[], (library: Library) => void]>([
  ['an import before its row', [], (library) => library.upload('half')],
  ['an import after its row', ['whole'], (library) => library.import('whole')],
  [
    'the deletion of a lecture with a past paper',
    ['other'],
    (library) => {
      const id = library.import('lecture');
      library.attach(id, '2025');
      library.import('other');
      library.kill();
      library.deleteDocument(id);
    },
  ],
  [
    'the deletion of a past paper',
    ['lecture'],
    (library) => {
      const paper = library.attach(library.import('lecture'), '2025');
      library.kill();
      library.deletePastPaper(paper);
    },
  ],
  [
    'anything, before an older database is put back',
    ['left by the backup', 'noted by an earlier version', 'written on'],
    (library) => {
      library.database.remove('documents', library.import('left by the backup'));
      library.upload('written on');
      library.writeOn('written on');
      const { storage_path } = library.upload('noted by an earlier version');
      library.database.setPreference(`unfinished-file:${storage_path}`, '1');
    },
  ],
])('killed in the middle of %s, the next start leaves %j', (_, left, work) => {
  const library = openLibrary();
  work(library);
  expect(library.restart()).toEqual(left);
});

test('the last part of a long lecture takes the whole PDF along, but no Word file that may have been edited', () => {
  const library = openLibrary();
  const [one, two, form] = ['1–100', '101–120', 'form'].map(library.import);
  const versionOf = (name: string, ...documentIds: unknown[]) => [
    { path: library.upload(name).storage_path, documentIds },
  ];
  library.sources.push({ versions: versionOf('whole.pdf', one, two) } as DreloSource);
  library.sources.push({ versions: versionOf('form.docx', form) } as DreloSource);
  const left = [one, form, two].map((id = '') => {
    library.deleteDocument(id);
    return library.stored();
  });
  expect(left).toEqual([
    ['101–120', 'form', 'form.docx', 'whole.pdf'],
    ['101–120', 'form.docx', 'whole.pdf'],
    ['form.docx'],
  ]);
});
