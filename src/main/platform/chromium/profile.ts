import { existsSync, lstatSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { basename, join } from 'node:path';
import { systemLocale } from './system-locale.ts';

type Preferences = Record<string, unknown>;

/** The browser reads these from its profile alone. */
const required: Preferences = {
  // It would offer to keep every token and password that is typed, under a key that is no secret.
  credentials_enable_service: false,
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
};

/** On Linux the browser takes up the system's language only where its own translations are installed. */
function systemLanguages(): Preferences {
  if (process.platform !== 'linux') return {};
  const languages = `${systemLocale()},en`;
  return { intl: { selected_languages: languages, accept_languages: languages } };
}

const isGroup = (value: unknown): value is Preferences =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function merged(kept: unknown, wanted: unknown): unknown {
  if (!isGroup(kept) || !isGroup(wanted)) return wanted;
  const changes = Object.entries(wanted).map(([name, value]) => [name, merged(kept[name], value)]);
  return { ...kept, ...Object.fromEntries(changes) };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined; // the browser would begin anew too
  }
}

/** Restored from a backup, or after the machine got another name, a lock would keep the browser out for good. */
function removeForeignLock(profile: string): void {
  const lock = join(profile, 'SingletonLock');
  if (!lstatSync(lock, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  if (readlinkSync(lock).replace(/-\d+$/, '') !== hostname()) rmSync(lock);
}

/**
 * On a Mac, another browser would take over the profile, with sign-ins that it can't decrypt. So each has a folder of
 * its own: the first keeps this one, and the others have theirs beside it.
 */
function folderOf(program: string, profile: string): string {
  if (process.platform !== 'darwin') return profile;
  const owner = join(profile, 'owner');
  const name = basename(program);
  if (!existsSync(owner)) {
    mkdirSync(profile, { recursive: true });
    writeFileSync(owner, name);
  }
  return readFileSync(owner, 'utf8') === name ? profile : `${profile} ${name}`;
}

/**
 * Before a browser starts on the profile: our settings join those that it has, and no password stays in it. Returns
 * the folder for this program.
 */
export function prepareProfile(path: string, program: string): string {
  const profile = folderOf(program, path);
  removeForeignLock(profile);
  const folder = join(profile, 'Default');
  const file = join(folder, 'Preferences');
  const kept = parsed(existsSync(file) ? readFileSync(file, 'utf8') : '');
  const preferences = JSON.stringify(merged(kept, { ...required, ...systemLanguages() }));
  if (preferences === JSON.stringify(kept)) return profile;
  for (const name of ['Login Data', 'Login Data-journal']) rmSync(join(folder, name), { force: true });
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, preferences);
  return profile;
}
