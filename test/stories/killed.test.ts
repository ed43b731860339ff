import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { TextBox } from '#core/schemas/annotations';
import { removeLeftovers } from '../../src/main/local/atomic.ts';
import { LocalDatabase } from '../../src/main/local/database/index.ts';
import { textPdf } from '../pdfs/index.ts';
import { lookAt } from '../pdfs/other-reader.ts';
import { openStore } from '../pdfs/store.ts';

/** Lets the student work and kills the host at a random moment of a step. Returns what it had reported by then. */
async function workAndKill(userData: string, id: string, firstStep: number) {
  const host = spawn(process.execPath, ['dist/demo/save-loop.js', userData, id, String(firstStep)], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: {}, // NODE_OPTIONS may load things, which would happen at each of a hundred starts
  });
  const ended = once(host, 'close');
  let reported = '';
  let openedAt = 0;
  await new Promise((resolve) => {
    host.stdout.on('data', (lines) => {
      openedAt ||= performance.now();
      reported += lines;
      if (reported.split('\n').length > 4) resolve(true); // every page has had its turn
    });
    ended.then(resolve);
  });
  await setTimeout((Math.random() * (performance.now() - openedAt)) / 3);
  host.kill('SIGKILL');
  expect(await ended).toEqual([null, 'SIGKILL']);
  const lines = reported.trim().split('\n');
  return { neededEmbedding: lines[0] === 'true', lastStep: Number(lines.at(-1)) };
}

/** Only the step that was under way may be missing, and then as a whole. */
async function checkFiles(folder: string, steps: number[], unreported: number) {
  await removeLeftovers(folder, Infinity);
  expect(readdirSync(folder)).toHaveLength(4); // the PDF, its first and previous version, and the uploads
  const uploads = join(folder, 'uploads');
  const names = readdirSync(uploads);
  expect(new Set([...names.map(Number), unreported])).toEqual(new Set([...steps, unreported]));
  const isWhole = (name: string) => readFileSync(join(uploads, name)).equals(Buffer.alloc(100_000, name));
  expect(names.filter((name) => !isWhole(name))).toEqual([]);
  rmSync(uploads, { recursive: true });
}

function checkRows(database: LocalDatabase, steps: number[], unreported: number) {
  expect(database.db.pragma('integrity_check', { simple: true })).toBe('ok');
  const folders = database.rows('folders').map(({ name }) => Number(name));
  const written = folders.includes(unreported) ? [...steps, unreported] : steps;
  expect(folders).toEqual(written.flatMap((step) => [step, step, step]));
  database.statement('DELETE FROM folders').run();
}

/** Returns whether the database has marks that the file lacks. */
function checkMarks(database: LocalDatabase, pdf: Buffer, steps: number[], unreported: number) {
  const rows = database.rows('annotations');
  const areAhead = steps.slice(-3).map((step) => {
    const page = 1 + (step % 3);
    const texts = rows.find(({ page_no }) => page_no === page)?.texts as TextBox[];
    const kept = Number(texts[0]?.text);
    expect([step, unreported]).toContain(kept);
    const { annotations, neededRepair } = lookAt(pdf, page);
    const stamped = annotations.map(({ contents }) => Number(contents));
    expect(neededRepair).toBe(false);
    expect([[step], [kept]]).toContainEqual(stamped);
    return kept !== stamped[0];
  });
  return areAhead.includes(true);
}

test.concurrent.each([1, 2, 3, 4])(
  'library %i is killed 25 times while saving: nothing reported is lost, nothing is half there',
  async () => {
    const userData = mkdtempSync(join(tmpdir(), 'killed-'));
    try {
      const store = openStore(userData);
      const id = store.addDocument(await textPdf({}, {}, {}), 3);
      const path = store.pdfs.path(id);
      await store.close();
      for (let kill = 0, firstStep = 0, isFileBehind = false; kill < 25; kill++) {
        const { neededEmbedding, lastStep } = await workAndKill(userData, id, firstStep);
        expect(neededEmbedding).toBe(isFileBehind);
        const steps = Array.from({ length: lastStep - firstStep + 1 }, (_, index) => firstStep + index);
        await checkFiles(dirname(path), steps, lastStep + 1);
        const database = new LocalDatabase(userData);
        try {
          checkRows(database, steps, lastStep + 1);
          isFileBehind = checkMarks(database, readFileSync(path), steps, lastStep + 1);
        } finally {
          database.close();
        }
        firstStep = lastStep + 2;
      }
    } finally {
      rmSync(userData, { recursive: true });
    }
  },
);
