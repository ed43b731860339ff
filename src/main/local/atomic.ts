import { randomUUID } from 'node:crypto';
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { lstat, mkdir, open, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';

const LONGEST_NAME_BYTES = 255;

/** A fresh name beside `path`. A long Korean name leaves no room for a suffix, and is left out. */
export function temporaryPathFor(path: string): string {
  const unique = `${randomUUID()}.tmp`;
  const name = `${basename(path)}.${unique}`;
  return join(dirname(path), Buffer.byteLength(name) > LONGEST_NAME_BYTES ? unique : name);
}

const uuid = '[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}';
// A long name has a folder of its own. Elsewhere "<uuid>.tmp" may be a course's file that ends so.
const temporaryPath = new RegExp(`(?:\\.|${uuid}/)${uuid}\\.tmp$`);

/** Removes what killed runs left half-written, at any depth. Files newer than `startedAt` may be in use. */
export async function removeLeftovers(directory: string, startedAt: number): Promise<void> {
  for (const entry of await readdir(directory, { withFileTypes: true })) {
    const path = join(directory, entry.name);
    try {
      if (entry.isDirectory()) await removeLeftovers(path, startedAt);
      else if (temporaryPath.test(path) && (await lstat(path)).ctimeMs < startedAt) await rm(path);
    } catch (error) {
      const isGone = error instanceof Error && 'code' in error && error.code === 'ENOENT';
      if (!isGone) throw error;
    }
  }
}

/** A new or renamed file outlives a power cut only once its directory is on disk too. */
export function flushDirectory(directory: string): void {
  const handle = openSync(directory, 'r');
  try {
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
}

/** Creates it with its parents, and puts the new ones on disk. */
export function createDirectory(directory: string): void {
  const firstNew = mkdirSync(resolve(directory), { recursive: true });
  if (!firstNew) return;
  for (let made = resolve(directory); made.startsWith(firstNew); made = dirname(made)) {
    flushDirectory(dirname(made));
  }
}

/** Whenever the program or the machine stops, the file is whole: the old one, or after the return the new one. */
export function writeAtomically(path: string, content: Uint8Array | string): void {
  const temporary = temporaryPathFor(path);
  try {
    const handle = openSync(temporary, 'wx', 0o600);
    try {
      writeFileSync(handle, content);
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
    renameSync(temporary, path);
    flushDirectory(dirname(path));
  } finally {
    rmSync(temporary, { force: true });
  }
}

/** As `createDirectory` and `writeAtomically`, for files so large or so many that the host must go on meanwhile. */
export async function writeInBackground(path: string, content: Uint8Array): Promise<void> {
  const directory = dirname(resolve(path));
  const firstNew = await mkdir(directory, { recursive: true });
  const temporary = temporaryPathFor(path);
  try {
    await writeFile(temporary, content, { flag: 'wx', mode: 0o600, flush: true });
    await rename(temporary, path);
  } finally {
    await rm(temporary, { force: true });
  }
  const highestChanged = firstNew ? dirname(firstNew) : directory;
  for (let changed = directory; changed.startsWith(highestChanged); changed = dirname(changed)) {
    await flushInBackground(changed);
  }
}

/** As `flushDirectory`. */
export async function flushInBackground(directory: string): Promise<void> {
  const handle = await open(directory, 'r');
  await handle.sync().finally(() => handle.close());
}
