import { accessSync, constants, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** The program that converts Word files, or Hangul files. An app started from the Finder has a short PATH. */
export function findConverter(word: boolean): string | undefined {
  const { MIVEX_SOFFICE, MIVEX_RHWP, PATH = '' } = process.env;
  const chosen = word ? MIVEX_SOFFICE : MIVEX_RHWP;
  const folders = [join(homedir(), '.local/bin'), '/opt/homebrew/bin', '/usr/local/bin', ...PATH.split(':')];
  return [
    // The converter starts in another folder, where a relative path would mean something else.
    ...(chosen ? [resolve(chosen)] : []),
    ...(word ? ['/Applications/LibreOffice.app/Contents/MacOS/soffice'] : []),
    ...folders.filter(isAbsolute).map((folder) => join(folder, word ? 'soffice' : 'rhwp')),
  ].find(isExecutable);
}
