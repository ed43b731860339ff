import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import type { DreloSource } from '#contracts/drelo';
import { createLocalClient } from '#contracts/local-client';
import type { Semesters } from '#contracts/semesters';
import type { Row } from '#contracts/tables';
import { LocalDatabase } from '../src/main/local/database/index.ts';
import { LocalFiles } from '../src/main/local/files.ts';

/** Removed when the test ends. */
export function temporaryDirectory(): string {
  const directory = mkdtempSync(join(tmpdir(), 'mivex-'));
  onTestFinished(() => rmSync(directory, { recursive: true, force: true }));
  return directory;
}

/** A real database and file store, as a new student has them unless `directory` holds one already. */
export function openLocalBackend(directory = temporaryDirectory()) {
  const database = new LocalDatabase(directory);
  onTestFinished(() => database.close());
  const user_id = database.userId;
  const files = new LocalFiles(join(directory, 'files'), user_id);
  const client = (privileged: boolean) =>
    createLocalClient(
      (query) => database.execute(query, privileged),
      (request) => files.execute(request),
      () => user_id,
      undefined,
    );
  const addDocument = (values: Partial<Row<'documents'>> = {}) =>
    database.mutate('documents', {
      user_id,
      title: 'Lecture',
      storage_path: `${user_id}/lecture.pdf`,
      page_count: 3,
      ...values,
    });
  return { directory, database, files, user_id, page: client(false), host: client(true), addDocument };
}

/** In place of the sync, for a student whose courses are all up to date. */
export const idleSync = () => ({
  snapshot: () => ({ syncing: false, connected: true, error: null, courses: [] }),
  semesters: (): Semesters => ({ terms: [], drelo: { courses: [], events: [] } }),
  unselectRemoved: vi.fn(async () => {}),
  follow: vi.fn(async () => {}),
  store: { sources: (): DreloSource[] => [], forgetDeletedTexts() {} },
});
