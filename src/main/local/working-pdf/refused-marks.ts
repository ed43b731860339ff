// Marks whose save was refused, since another program had changed the file or taken it away. They lie in files beside
// it until a reading puts them back.
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import * as z from 'zod/mini';
import { type PdfRequest, pageSchema } from '#contracts/pdf';
import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations } from '#core/schemas/annotations';
import { joinMarks, newMarks } from '#shared/marks';
import { createDirectory, writeAtomically } from '../atomic.ts';
import { storedJson } from '../checked.ts';
import type { LocalDatabase } from '../database/index.ts';

export const refusedKey = (id: string, page: number | '*') => `refused-marks:${id}:${page}`;

/** `file` and `recovery` are names of files beside the PDF. */
const refusedSchema = z.object({
  file: z.string(),
  /** The version that the save built on. */
  revision: z.string(),
  /** Has the marks that another program's version was given as part of its pages since. */
  recovery: z.optional(z.string()),
});

export const recordRefused = (
  database: LocalDatabase,
  id: string,
  page: number,
  refused: z.infer<typeof refusedSchema>,
) => database.setPreference(refusedKey(id, page), JSON.stringify(refused));

const fileSchema = z.object({ page: z.int(), annotations: pageSchema });
const recoverySchema = z.array(z.object({ page_no: z.int(), ...pageSchema.shape }));

const refusedRows = (database: LocalDatabase, id: string) =>
  database
    .statement('SELECT key, value FROM local_preferences WHERE key GLOB ?')
    .all(refusedKey(id, '*'))
    .flatMap(({ key, value }) => {
      const refused = storedJson(refusedSchema, String(value));
      return refused ? [{ page: Number(String(key).split(':').at(-1)), refused }] : [];
    });

export const hasRefused = (database: LocalDatabase, id: string) => refusedRows(database, id).length > 0;

function readBeside(path: string, name = ''): string | undefined {
  try {
    return readFileSync(join(dirname(path), name), 'utf8');
  } catch {
    return undefined; // whoever has removed it doesn't want it back
  }
}

/** The same marks are refused each time that they are tried again. */
export function keepRefused(
  database: LocalDatabase,
  path: string,
  { id, revision, page, annotations }: Omit<Extract<PdfRequest, { action: 'save' }>, 'action'>,
): void {
  const marks = JSON.stringify({ page, annotations });
  const last = storedJson(refusedSchema, database.preference(refusedKey(id, page)));
  if (last?.revision === revision && readBeside(path, last.file) === marks) return;
  const file = `${path}.pending-${randomUUID()}.json`;
  createDirectory(dirname(path)); // it may be gone with the PDF
  writeAtomically(file, marks);
  recordRefused(database, id, page, { file: basename(file), revision });
}

/** A later save of the page has them, or they were put back. */
export const forgetRefused = (database: LocalDatabase, id: string, page: number | '*' = '*') =>
  database.statement('DELETE FROM local_preferences WHERE key GLOB ?').run(refusedKey(id, page));

/** They stay refused, while the stored marks that they were added to become part of the pages. */
export function noteRecovery(database: LocalDatabase, id: string, recovery: string): void {
  for (const { page, refused } of refusedRows(database, id))
    recordRefused(database, id, page, { recovery, ...refused });
}

/** By page, all marks that the student had there last. `last` tells what the database has now. */
export function readRefused(
  database: LocalDatabase,
  id: string,
  path: string,
  last: { revision?: string; marksOn(page: number): PageAnnotations },
): Map<number, PageAnnotations> {
  const pages = new Map<number, PageAnnotations>();
  for (const { page, refused } of refusedRows(database, id)) {
    const marks = storedJson(fileSchema, readBeside(path, refused.file))?.annotations;
    if (!marks) continue;
    if (refused.revision === (last.revision ?? refused.revision)) {
      pages.set(page, marks);
      continue;
    }
    // Something else was saved or adopted since, and none of that may go.
    const stored = last.marksOn(page);
    const inPages = storedJson(recoverySchema, readBeside(path, refused.recovery))?.find(
      ({ page_no }) => page_no === page,
    );
    const known = joinMarks(stored, inPages ?? EMPTY_PAGE_ANNOTATIONS);
    pages.set(page, joinMarks(stored, newMarks(marks, known)));
  }
  return pages;
}
