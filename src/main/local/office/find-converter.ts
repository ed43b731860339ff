import { accessSync, constants, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';
import type { TextKindName } from '#contracts/office';

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

interface Converter {
  name: string;
  command: string;
  setting: string;
  macApp: string[];
}

/** The programs that make PDFs. Each can be named by a setting. */
export const converters: Record<TextKindName, Converter> = {
  word: {
    name: 'LibreOffice',
    command: 'soffice',
    setting: 'MIVEX_SOFFICE',
    macApp: ['/Applications/LibreOffice.app/Contents/MacOS/soffice'],
  },
  hangul: { name: 'rhwp', command: 'rhwp', setting: 'MIVEX_RHWP', macApp: [] },
};

/** An app started from the Finder has a short PATH. */
export function findConverter(kind: TextKindName): string | undefined {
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
