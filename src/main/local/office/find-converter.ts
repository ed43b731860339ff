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

/** The programs that make PDFs. Each can be named by a setting. */
export const converters = {
  word: {
    name: 'LibreOffice',
    command: 'soffice',
    setting: 'MIVEX_SOFFICE',
    macApp: ['/Applications/LibreOffice.app/Contents/MacOS/soffice'],
    hasOwnEngine: false,
  },
  // No student can install it, so its engine comes with the app.
  hangul: { name: 'rhwp', command: 'rhwp', setting: 'MIVEX_RHWP', macApp: [], hasOwnEngine: true },
};

/** An app started from the Finder has a short PATH. */
export function findConverter(kind: keyof typeof converters): string | undefined {
  const { command, setting, macApp } = converters[kind];
  const { [setting]: chosen, PATH = '' } = process.env;
  const folders = [join(homedir(), '.local/bin'), '/opt/homebrew/bin', '/usr/local/bin', ...PATH.split(':')];
  return [
    // The converter starts in another folder, where a relative path would mean something else.
    ...(chosen ? [resolve(chosen)] : []),
    ...macApp,
    ...folders.filter(isAbsolute).map((folder) => join(folder, command)),
  ].find(isExecutable);
}
