import { statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { digest } from '../../local/digest.ts';
import type { SourceParts } from './parts.ts';
import { type AssistantSource, documentIdOf } from './source.ts';

const PARALLEL_READS = 4;

/** The Word or Hangul file that a student's document was made of. The parts of a long one have none of their own. */
const originalPath = ({ database }: SourceParts, documentId: string) =>
  database
    .statement('SELECT path FROM office_originals GROUP BY path HAVING count(*) = 1 AND document_id = ?')
    .get(documentId)?.path;

/** Undefined when the file is gone. */
function storedFile(parts: SourceParts, source: AssistantSource) {
  const { database, store, files } = parts;
  const documentId = documentIdOf(source);
  const stored = documentId
    ? (originalPath(parts, documentId) ?? database.find('documents', documentId)?.storage_path)
    : store.source(source.id.replace(/^local:/, ''))?.versions.at(-1)?.path;
  try {
    const path = files.documentPath(String(stored ?? ''));
    return { source, path, size: statSync(path).size };
  } catch {
    return undefined;
  }
}

/** Of files with the same bytes, the first stays. Only those that share their size are read. */
export async function withoutCopies(
  parts: SourceParts,
  sources: AssistantSource[],
  signal: AbortSignal,
): Promise<AssistantSource[]> {
  const stored = sources.flatMap((source) => storedFile(parts, source) ?? []);
  const alike = stored.filter((file) => stored.some((other) => other !== file && other.size === file.size));
  const hashes = new Map<AssistantSource, string>();
  const unread = alike.values();
  async function hash() {
    for (const { source, path } of unread) {
      const bytes = await readFile(path, { signal }).catch(() => signal.throwIfAborted());
      if (bytes) hashes.set(source, digest(bytes));
    }
  }
  await Promise.all(Array.from({ length: PARALLEL_READS }, hash));
  const identities = sources.map((source) => hashes.get(source) ?? source.id);
  return sources.filter((_, index) => identities.indexOf(identities[index] ?? '') === index);
}
