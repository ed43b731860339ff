import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { slideTextPath } from '#contracts/slide-text';
import type { SourceParts } from './parts.ts';

const typeOf = (path: unknown) => /\.(\w{1,5})$/.exec(String(path))?.[1]?.toLowerCase();

/** Tells what kind of file a document was before it became one: "pptx". */
export function fileTypes({ database, files, store }: SourceParts): (documentId: string) => string {
  const types = new Map<unknown, string | undefined>();
  for (const { title, versions } of store.sources())
    for (const id of versions.flatMap(({ documentIds }) => documentIds)) types.set(id, typeOf(title));
  for (const { document_id, path } of database
    .statement('SELECT document_id, path FROM office_originals')
    .all())
    types.set(document_id, typeOf(path));
  // Most documents have nothing here, and one look at the directory is quicker than one for each.
  const directory = join(files.directory, 'slides', files.userId);
  const kept = new Set(existsSync(directory) ? readdirSync(directory) : []);
  const isAddedDeck = (id: string) =>
    kept.has(id) && existsSync(files.path('slides', slideTextPath(files.userId, id)));
  return (id) => types.get(id) ?? (isAddedDeck(id) ? 'pptx' : 'pdf');
}
