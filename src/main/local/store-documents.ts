// How a file that the host has in hand becomes documents of the library: all of it, or nothing.
import { randomUUID } from 'node:crypto';
import { pageRanges, pagesIn, rangeSuffix } from '#shared/page-ranges';
import type { PdfParser } from './parser/index.ts';
import { discardFiles, endImport, noteImport, type Storage } from './unfinished-files.ts';

const LONGEST_BASE_NAME_BYTES = 240;

export interface DocumentStorage extends Storage {
  parser: Pick<PdfParser, 'withPdf'>;
}

interface NewFile {
  /** The file as it came, where it is to be kept. If one lies at that path already, it stays as it is. */
  original?: { path: string; bytes: Uint8Array };
  /** What the student reads: the original's own bytes, or a PDF made from them. Without it there are no documents. */
  pdf?: { bytes: Uint8Array; pageCount: number };
  /** In the file store, for the documents' own PDFs. */
  directory: string;
  /** Parts that the library still has are left out. They are counted from 0. */
  isStored?: (part: number) => boolean;
  /** The host then doesn't wait for the disk: a file that a power cut destroys comes again with the next pass. */
  canBeFetchedAgain?: boolean;
  signal: AbortSignal;
}

export interface StoredPart {
  /** The id for its document. The caller writes the row. */
  id: string;
  part: number;
  path: string;
  pageCount: number;
  /** For the title: " · 101–200", or nothing where the PDF is one document. */
  suffix: string;
}

/**
 * Stores the original, and the PDF in parts of at most 100 pages. `record` then writes the rows, in one
 * transaction. After a failure or a cancellation no new file stays; after a kill the next start removes them.
 */
export async function storeDocuments<Result>(
  { database, files, parser }: DocumentStorage,
  { original, pdf, directory, isStored, canBeFetchedAgain, signal }: NewFile,
  record: (parts: StoredPart[]) => Result,
): Promise<Result> {
  const writes = new Map<string, Promise<void>>();

  async function write(path: string, bytes: Uint8Array): Promise<void> {
    signal.throwIfAborted();
    noteImport(database, path, bytes);
    writes.set(path, files.addDocument(path, bytes));
    await writes.get(path);
  }

  async function writePart(
    bytes: Uint8Array,
    pageCount: number,
    { part, suffix }: Pick<StoredPart, 'part' | 'suffix'> = { part: 0, suffix: '' },
  ): Promise<StoredPart> {
    const id = randomUUID();
    const path = bytes === original?.bytes ? original.path : `${directory}/${id}.pdf`;
    if (path !== original?.path) await write(path, bytes);
    return { id, part, path, pageCount, suffix };
  }

  async function writeParts({ bytes, pageCount }: Required<NewFile>['pdf']): Promise<StoredPart[]> {
    const ranges = pageRanges(pageCount);
    if (ranges.length === 1) return [await writePart(bytes, pageCount)];
    return parser.withPdf(bytes, signal, async (whole) => {
      if (whole.pageCount !== pageCount) throw new Error('Could not split this PDF.');
      const parts: StoredPart[] = [];
      for (const [part, range] of ranges.entries()) {
        if (isStored?.(part)) continue;
        const pages = pagesIn(range);
        const place = { part, suffix: rangeSuffix(range) };
        parts.push(await writePart(await whole.copyPages(pages), pages.length, place));
      }
      return parts;
    });
  }

  try {
    if (original && !files.hasDocument(original.path)) await write(original.path, original.bytes);
    const parts = pdf ? await writeParts(pdf) : [];
    signal.throwIfAborted();
    const commit = () => {
      for (const path of writes.keys()) endImport(database, path);
      return record(parts);
    };
    return canBeFetchedAgain ? database.transaction(commit) : database.durably(commit);
  } catch (error) {
    await Promise.allSettled(writes.values()); // a cancelled split doesn't wait for the part being written
    discardFiles({ database, files }, [...writes.keys()]);
    throw error;
  }
}

/** A name with an extension, from anywhere, as one that is safe to store under. */
export function originalFilename(filename: string): string {
  const name = filename.replace(/^.*[/\\]/s, '').replaceAll('\0', '');
  const dot = name.lastIndexOf('.');
  const base = name.slice(0, dot).trim() || 'Untitled';
  // It stops before a character that doesn't fit whole.
  const { read } = new TextEncoder().encodeInto(base, new Uint8Array(LONGEST_BASE_NAME_BYTES));
  return base.slice(0, read) + name.slice(dot);
}
