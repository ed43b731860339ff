import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { Failure } from '#contracts/failures';

/**
 * To be asked before a profile is made. PDFs in the folder belong to a profile whose database is lost, and a
 * fresh start would hide that, and with it the moment to put a backup in its place.
 */
export function refuseToReplaceLostDatabase(userData: string): void {
  const documents = join(userData, 'files', 'documents');
  const found = existsSync(documents) ? readdirSync(documents, { recursive: true, encoding: 'utf8' }) : [];
  if (found.some((name) => name.endsWith('.pdf'))) throw new Failure('libraryLost');
}
