import { existsSync, readdirSync, readFileSync, rmdirSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { Failure, toPlain } from '#contracts/failures';
import { MAX_FILE_BYTES } from '#contracts/fields';
import { type Bucket, fileRequestSchema, type LocalFileRequest } from '#contracts/local-client';
import type { LocalResult } from '#contracts/local-query';
import { createDirectory, writeAtomically, writeInBackground } from './atomic.ts';
import { checked } from './checked.ts';

/** The student's PDFs and page images, under `<directory>/<bucket>/<profile id>/`. */
export class LocalFiles {
  readonly directory: string;
  readonly userId: string;

  constructor(directory: string, userId: string) {
    this.directory = directory;
    this.userId = userId;
    createDirectory(directory);
  }

  /** The absolute path. It is made of plain names only, so it cannot leave the profile's part of the bucket. */
  path(bucket: Bucket, relativePath: string): string {
    const isValid =
      fileRequestSchema.shape.bucket.options.includes(bucket) &&
      relativePath.startsWith(`${this.userId}/`) &&
      !/[\\\0]/.test(relativePath) &&
      relativePath.split('/').every((name) => name !== '' && name !== '.' && name !== '..');
    if (!isValid) throw new Error('Invalid local file path');
    return join(this.directory, bucket, relativePath);
  }

  documentPath(relativePath: string): string {
    return this.path('documents', relativePath);
  }

  /** When this returns, the file is on disk. */
  write(bucket: Bucket, relativePath: string, bytes: Uint8Array, { upsert = false } = {}): void {
    const path = this.#pathToWrite(bucket, relativePath, bytes, upsert);
    createDirectory(dirname(path));
    writeAtomically(path, bytes);
  }

  /** As `write`, without holding up the host. */
  async addDocument(relativePath: string, bytes: Uint8Array): Promise<void> {
    await writeInBackground(this.#pathToWrite('documents', relativePath, bytes, false), bytes);
  }

  hasDocument(relativePath: string): boolean {
    return existsSync(this.documentPath(relativePath));
  }

  /** With its earlier versions and recovery files, in which it would live on. */
  removeDocument(relativePath: string): void {
    const path = this.documentPath(relativePath);
    const directory = dirname(path);
    rmSync(path, { force: true });
    removeSideFiles(path);
    // An original that keeps its name lies in a folder of its own: "<profile>/<kind>/<uuid>/<name>".
    if (relativePath.split('/').length > 3 && existsSync(directory) && !readdirSync(directory).length)
      rmdirSync(directory);
  }

  /** What was kept of a document's pages: their images, and the words of a deck. */
  removeImages(documentId: string): void {
    rmSync(this.path('slides', `${this.userId}/${documentId}`), { recursive: true, force: true });
  }

  /** A malformed request is thrown; a failure of the work is an answer. `noteImport` is called before a new PDF lies there. */
  execute(raw: unknown, noteImport?: (path: string, bytes: Uint8Array) => void): LocalResult {
    const request = checked(fileRequestSchema, raw);
    try {
      return { data: this.#run(request, noteImport), error: null };
    } catch (error) {
      return { data: null, error: toPlain(error) };
    }
  }

  #pathToWrite(bucket: Bucket, relativePath: string, bytes: Uint8Array, upsert: boolean): string {
    const path = this.path(bucket, relativePath);
    if (!bytes.byteLength || bytes.byteLength > MAX_FILE_BYTES) throw new Failure('fileUnfit');
    if (!upsert && existsSync(path)) throw new Error('File already exists');
    return path;
  }

  #run(
    { bucket, action, path = '', paths = [], bytes = new Uint8Array(), upsert }: LocalFileRequest,
    noteImport?: (path: string, bytes: Uint8Array) => void,
  ) {
    switch (action) {
      case 'upload':
        if (bucket === 'documents' && !this.hasDocument(path)) noteImport?.(path, bytes);
        this.write(bucket, path, bytes, { upsert });
        return { path };
      case 'download':
        return (bucket === 'documents' ? readPdf : readFileSync)(this.path(bucket, path));
      case 'list':
        return filesIn(this.path(bucket, path));
      case 'remove':
        for (const each of paths) {
          if (bucket === 'documents') this.removeDocument(each);
          else rmSync(this.path(bucket, each), { force: true });
        }
        return [];
      default:
        return action satisfies never;
    }
  }
}

/** A stored PDF. When it is gone, the student is told where it belongs. */
export function readPdf(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch (cause) {
    throw existsSync(path) ? cause : new Failure('pdfMissing', { detail: path, cause });
  }
}

function filesIn(directory: string) {
  const entries = existsSync(directory) ? readdirSync(directory, { withFileTypes: true }) : [];
  return entries.filter((entry) => entry.isFile()).map(({ name }) => ({ name }));
}

const sideFile = /^\.(?:original\.pdf|previous\.pdf|(?:pending|recovery|external)-|[\da-f-]{36}\.tmp)/;

function removeSideFiles(pdf: string): void {
  const [directory, pdfName] = [dirname(pdf), basename(pdf)];
  for (const { name } of filesIn(directory)) {
    if (name.startsWith(pdfName) && sideFile.test(name.slice(pdfName.length))) rmSync(join(directory, name));
  }
}
