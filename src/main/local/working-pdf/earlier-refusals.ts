// Earlier versions of Mivex kept marks whose save was refused only in files beside the PDF, the earliest without a record.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import * as z from 'zod/mini';
import { pageSchema } from '#contracts/pdf';
import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations } from '#core/schemas/annotations';
import { joinMarks, newMarks } from '#shared/marks';
import { storedJson } from '../checked.ts';
import type { LocalDatabase } from '../database/index.ts';
import type { LocalFiles } from '../files.ts';
import type { PdfRecords } from './records.ts';

const doneKey = 'refused-marks-recorded';
const refusedKey = (id: string, page: number | '*') => `refused-marks:${id}:${page}`;

/** `file` and `recovery` are names of files beside the PDF. */
const refusedSchema = z.object({
  file: z.string(),
  /** The version that the save built on. */
  revision: z.string(),
  /** Has the marks that another program's version was given as part of its pages since. */
  recovery: z.optional(z.string()),
});

const fileSchema = z.object({ page: z.int(), annotations: pageSchema });
const recoverySchema = z.array(z.object({ page_no: z.int(), ...pageSchema.shape }));

const sideFile = /^(.+)\.(pending|recovery)-[0-9a-f-]{36}\.json$/;

/** Some disks keep times in steps of two seconds. */
const COARSEST_TIME_MS = 2000;

interface SideFile {
  id: string;
  name: string;
  path: string;
  kind: string;
  time: number;
  size: number;
}

/** Beside all PDFs, oldest first. Of two with the same time, the later one has more marks. */
function sideFiles(database: LocalDatabase, files: LocalFiles): SideFile[] {
  const documents = database.statement('SELECT id, storage_path FROM documents').all();
  const ids = new Map(
    documents.map(({ id, storage_path }) => [files.documentPath(String(storage_path)), String(id)]),
  );
  const directories = [...new Set([...ids.keys()].map(dirname))].filter((directory) => existsSync(directory));
  return directories
    .flatMap((directory) =>
      readdirSync(directory).flatMap((name) => {
        const [, pdf = '', kind = ''] = sideFile.exec(name) ?? [];
        const id = ids.get(join(directory, pdf));
        const path = join(directory, name);
        if (!id) return [];
        const { mtimeMs: time, size } = statSync(path);
        return [{ id, name, path, kind, time, size }];
      }),
    )
    .sort((one, other) => one.time - other.time || one.size - other.size);
}

/**
 * The newest marks of a page are recorded. Where the student has written on the page since, they would land on what
 * was written anew, and stay in their file.
 */
function recordUnrecorded(database: LocalDatabase, files: LocalFiles, records: PdfRecords): void {
  const all = sideFiles(database, files);
  const newest = new Map<string, SideFile & { page: number }>();
  for (const file of all.filter(({ kind }) => kind === 'pending')) {
    const page = storedJson(z.object({ page: z.int() }), readFileSync(file.path, 'utf8'))?.page;
    if (page) newest.set(refusedKey(file.id, page), { ...file, page });
  }
  for (const [key, { id, page, name, time }] of newest) {
    const [row] = database.rows('annotations', 'WHERE document_id = ? AND page_no = ?', [id, page]);
    const [adoption, ...later] = all.filter(
      (file) => file.kind === 'recovery' && file.id === id && file.time > time,
    );
    // An adoption left no row, so one that is there now was written since.
    const isNewer = row && (adoption || Date.parse(row.updated_at) > time + COARSEST_TIME_MS);
    if (later.length > 0 || isNewer || database.preference(key)) continue;
    const revision = (!adoption && records.pages.revision(id)) || '';
    database.setPreference(key, JSON.stringify({ file: name, revision, recovery: adoption?.name }));
  }
}

function readBeside(path: string, name = ''): string | undefined {
  try {
    return readFileSync(join(dirname(path), name), 'utf8');
  } catch {
    return undefined; // whoever has removed it doesn't want it back
  }
}

/** All marks that the student had on the page last. */
function refusedMarks(
  path: string,
  page: number,
  refused: z.infer<typeof refusedSchema>,
  last: { revision?: string; marks: PageAnnotations },
): PageAnnotations | undefined {
  const marks = storedJson(fileSchema, readBeside(path, refused.file))?.annotations;
  if (!marks || refused.revision === (last.revision ?? refused.revision)) return marks;
  // Something else was saved or adopted since, and none of that may go.
  const inPages = storedJson(recoverySchema, readBeside(path, refused.recovery))?.find(
    ({ page_no }) => page_no === page,
  );
  const known = joinMarks(last.marks, inPages ?? EMPTY_PAGE_ANNOTATIONS);
  return joinMarks(last.marks, newMarks(marks, known));
}

/** From now on they are in the database, like all others. */
export function storeEarlierRefusals(database: LocalDatabase, files: LocalFiles, records: PdfRecords): void {
  if (!database.preference(doneKey))
    database.transaction(() => {
      recordUnrecorded(database, files, records);
      database.setPreference(doneKey, 'true');
    });
  const rows = database
    .statement('SELECT key, value FROM local_preferences WHERE key GLOB ?')
    .all(refusedKey('*', '*'));
  for (const { key, value } of rows) {
    const [, id = '', number] = String(key).split(':');
    const page = Number(number);
    const refused = storedJson(refusedSchema, String(value));
    const document = database.find('documents', id);
    if (!refused || !document) continue;
    try {
      const last = { revision: records.pages.revision(id), marks: records.marksOn(id, page) };
      const marks = refusedMarks(files.documentPath(document.storage_path), page, refused, last);
      database.durably(() => {
        if (marks) records.keepMarks(id, page, marks);
        database.deletePreference(String(key));
      });
    } catch (error) {
      console.error('Earlier marks could not be put back, and stay in their file:', error);
    }
  }
}
