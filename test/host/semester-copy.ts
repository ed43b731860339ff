// Filling the semester takes seconds: it downloads and reads every lecture. So it is done once, and copied.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { seoulDate } from '#shared/seoul';
import { LocalDatabase } from '../../src/main/local/database/index.ts';
import { sourceStamp } from '../../src/main/local/working-pdf/index.ts';
import { semesterFolder } from '../stand-ins/semester.ts';

const shelf = 'dist/semester';
const fillProgram = 'dist/demo/fill-semester.js';
const FILL_LIMIT_MS = 180_000;

/** The student's own data. The rest of the folder belongs to a single run of the program. */
const studentsOwn = /^(?:mivex\.sqlite|files|drelo\.enc|chatgpt\.enc|stand-in\.key)/;

/** Changes with the program, with the semester's sources, and with the day from which its dates are counted. */
function edition(): string {
  // Built files name all that they load by its content.
  const hash = createHash('sha256').update(readFileSync(fillProgram));
  hash.update(readFileSync('dist/renderer/drelo-parser.html'));
  for (const name of readdirSync(semesterFolder, { recursive: true, encoding: 'utf8' }).sort()) {
    hash.update(`${name} ${statSync(join(semesterFolder, name)).mtimeMs}`);
  }
  return `${seoulDate(new Date())}-${hash.digest('hex').slice(0, 12)}`;
}

/** A semester that is only synced, or one in which the student has worked too. */
export type Stage = 'synced' | 'studied';

function fill(folder: string, stage: Stage): void {
  // After midnight, another story may still be copying yesterday's.
  const current = [edition(), seoulDate(Date.now() - 86_400_000)];
  for (const name of readdirSync(shelf)) {
    const isCurrent = current.some((start) => name.startsWith(start)) && !name.endsWith('.unfinished');
    const isKept = name.startsWith('lock') || isCurrent;
    if (!isKept) rmSync(join(shelf, name), { recursive: true });
  }
  const unfinished = `${folder}.unfinished`;
  execFileSync(process.execPath, [fillProgram, unfinished, stage], {
    stdio: 'inherit',
    timeout: FILL_LIMIT_MS,
  });
  renameSync(unfinished, folder);
}

/** The text index knows a file by its inode. Without this it would read every copied lecture again. */
function keepTextIndex(original: string, copy: string): void {
  const database = new LocalDatabase(copy);
  const restamp = database.statement(
    'UPDATE local_preferences SET value = replace(value, ?, ?) WHERE instr(key, ?)',
  );
  for (const { id, storage_path } of database.rows('documents')) {
    const stampIn = (folder: string) =>
      sourceStamp(database, id, join(folder, 'files/documents', storage_path));
    restamp.run(stampIn(original), stampIn(copy), id);
  }
  database.close();
}

/** Returns the folder that holds the semester, which it fills first if need be. */
export function filledSemester(stage: Stage = 'synced', onFill = () => {}): string {
  const folder = join(shelf, `${edition()}-${stage}`);
  if (existsSync(folder)) return folder;
  onFill();
  mkdirSync(shelf, { recursive: true });
  // Stories start side by side: one fills, the others wait. This lock ends with its process, however that ends.
  const lock = new Sqlite(join(shelf, 'lock'), { timeout: FILL_LIMIT_MS });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    if (!existsSync(folder)) fill(folder, stage);
    return folder;
  } finally {
    lock.close();
  }
}

/** Makes `userData` that of a student in mid-semester. A folder that has been used already stays as it is. */
export function copySemester(userData: string, stage?: Stage, onFill?: () => void): void {
  if (existsSync(join(userData, 'mivex.sqlite'))) return;
  const folder = filledSemester(stage, onFill);
  mkdirSync(userData, { recursive: true, mode: 0o700 });
  for (const name of readdirSync(folder).filter((each) => studentsOwn.test(each))) {
    cpSync(join(folder, name), join(userData, name), { recursive: true });
  }
  keepTextIndex(folder, userData);
}
