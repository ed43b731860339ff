import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { Failure } from '#contracts/failures';

/**
 * Call this before a profile is made. PDFs without a database mean that the database is lost. A fresh start would
 * hide that, and the student would not think of restoring a backup.
 */
export function refuseToReplaceLostDatabase(userData: string): void {
  const documents = join(userData, 'files', 'documents');
  const found = existsSync(documents) ? readdirSync(documents, { recursive: true, encoding: 'utf8' }) : [];
  if (found.some((name) => name.endsWith('.pdf'))) throw new Failure('libraryLost');
}
