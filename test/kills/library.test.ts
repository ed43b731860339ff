import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { build } from 'vite';
import { expect, test } from 'vitest';
import { openLocalBackend, temporaryDirectory } from '../local-backend.ts';

const KILLS = 20;
const FILE_SIZE = 200_000;

async function buildWriter(): Promise<string> {
  const outDir = temporaryDirectory();
  const rolldownOptions = { input: 'test/kills/library-writer.ts', output: { entryFileNames: 'writer.mjs' } };
  await build({ configFile: false, logLevel: 'silent', build: { ssr: true, outDir, rolldownOptions } });
  symlinkSync(resolve('node_modules'), join(outDir, 'node_modules'));
  return join(outDir, 'writer.mjs');
}

/** Answers the ids that were reported as saved. */
async function writeUntilKilled(writer: string, directory: string, delay: number): Promise<string[]> {
  const child = spawn(process.execPath, [writer, directory, String(FILE_SIZE)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const closed = once(child, 'close');
  let reported = '';
  child.stdout.on('data', (chunk) => {
    reported += chunk;
  });
  await Promise.race([once(child.stdout, 'data'), closed]);
  await setTimeout(delay); // moves the kill to another step of the work
  child.kill('SIGKILL');
  expect(await closed).toEqual([null, 'SIGKILL']);
  return reported.trim().split('\n');
}

test('killed at any moment, the library keeps what it reported as saved, and nothing by halves', async () => {
  const [writer, directory] = [await buildWriter(), temporaryDirectory()];
  const saved: string[] = [];
  for (let kill = 0; kill < KILLS; kill++) saved.push(...(await writeUntilKilled(writer, directory, kill)));

  const { database, files, user_id } = openLocalBackend(directory);
  expect(database.db.pragma('integrity_check', { simple: true })).toBe('ok');
  const documents = database.rows('documents').map(({ id }) => id);
  const pagesOf = (id: string) => database.rows('annotations', 'WHERE document_id = ?', [id]).length;
  expect(saved.filter((id) => pagesOf(id) !== 20)).toEqual([]);
  expect(documents.filter((id) => ![0, 20].includes(pagesOf(id)))).toEqual([]);

  const folder = join(files.directory, 'documents', user_id);
  const stored = readdirSync(folder)
    .filter((name) => name.endsWith('.pdf'))
    .map((name) => basename(name, '.pdf'));
  const isWhole = (id: string) => readFileSync(join(folder, `${id}.pdf`)).equals(Buffer.alloc(FILE_SIZE, id));
  expect([...documents, ...stored].filter((id) => !isWhole(id))).toEqual([]);
});
