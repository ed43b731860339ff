// Earlier versions of Mivex kept marks whose save was refused in files that they couldn't load, and in no record.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import * as z from 'zod/mini';
import { storedJson } from '../checked.ts';
import type { LocalDatabase } from '../database/index.ts';
import type { LocalFiles } from '../files.ts';
import { revisionKey } from './records.ts';
import { recordRefused, refusedKey } from './refused-marks.ts';

const doneKey = 'refused-marks-recorded';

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
 * Once in each library: the newest marks of a page are recorded, so that the lecture's next opening puts them back.
 * Where the student has written on the page since, they would land on what was written anew, and stay in their file.
 */
export function recordEarlierRefusals(database: LocalDatabase, files: LocalFiles): void {
  if (database.preference(doneKey)) return;
  const all = sideFiles(database, files);
  const newest = new Map<string, SideFile & { page: number }>();
  for (const file of all.filter(({ kind }) => kind === 'pending')) {
    const page = storedJson(z.object({ page: z.int() }), readFileSync(file.path, 'utf8'))?.page;
    if (page) newest.set(refusedKey(file.id, page), { ...file, page });
  }
  database.transaction(() => {
    for (const [key, { id, page, name, time }] of newest) {
      const [row] = database.rows('annotations', 'WHERE document_id = ? AND page_no = ?', [id, page]);
      const [adoption, ...later] = all.filter(
        (file) => file.kind === 'recovery' && file.id === id && file.time > time,
      );
      // An adoption leaves no row, so one that is there now was written since.
      const isNewer = row && (adoption || Date.parse(row.updated_at) > time + COARSEST_TIME_MS);
      if (later.length > 0 || isNewer || database.preference(key)) continue;
      const revision = (!adoption && database.preference(revisionKey(id))) || '';
      recordRefused(database, id, page, { file: name, revision, recovery: adoption?.name });
    }
    database.setPreference(doneKey, 'true');
  });
}
