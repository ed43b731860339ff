import { randomUUID } from 'node:crypto';
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

const LONGEST_NAME_BYTES = 255;

/** A fresh name beside `path`. A long Korean name leaves no room for a suffix, and is left out. */
export function temporaryPathFor(path: string): string {
  const unique = `${randomUUID()}.tmp`;
  const name = `${basename(path)}.${unique}`;
  return join(dirname(path), Buffer.byteLength(name) > LONGEST_NAME_BYTES ? unique : name);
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
