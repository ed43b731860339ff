import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { TextBox } from '#core/schemas/annotations';
import { textPdf } from '../pdfs/index.ts';
import { lookAt } from '../pdfs/other-reader.ts';
import { openStore } from '../pdfs/store.ts';

/** Lets the student work and kills the host at a random moment. Answers the last step that was reported as saved. */
async function workAndKill(userData: string, id: string, firstStep: number) {
  const host = spawn(process.execPath, ['dist/demo/tireless-student.js', userData, id, String(firstStep)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = once(host, 'close');
  let reported = '';
  await new Promise((begun) => {
    host.stdout.on('data', (steps) => {
      reported += steps;
      if (reported.split('\n').length > 3) begun(true); // every page has had its turn
    });
    ended.then(begun);
  });
  await setTimeout(Math.random() * 30);
  host.kill('SIGKILL');
  expect(await ended).toEqual([null, 'SIGKILL']);
  return Number(reported.trim().split('\n').at(-1));
}

async function checkLibrary(userData: string, id: string, firstStep: number, lastStep: number) {
  const { database, pdfs, close } = openStore(userData);
  try {
    await pdfs.recover();
    const { externalChanges, needsEmbedding } = await pdfs.execute({ action: 'read', id });
    expect(externalChanges).toBe(false);
    expect(database.db.pragma('integrity_check', { simple: true })).toBe('ok');
    expect(readdirSync(dirname(pdfs.path(id)))).toHaveLength(3); // with its first and previous version

    const folders = database.rows('folders').map(({ name }) => Number(name));
    for (let step = firstStep; step <= lastStep + 1; step++) {
      expect(step > lastStep ? [0, 3] : [3]).toContain(folders.filter((name) => name === step).length);
    }
    database.statement('DELETE FROM folders').run();

    const file = readFileSync(pdfs.path(id));
    const rows = database.rows('annotations');
    for (const step of [lastStep - 2, lastStep - 1, lastStep]) {
      const page = 1 + (step % 3);
      const texts = rows.find(({ page_no }) => page_no === page)?.texts as TextBox[];
      const kept = Number(texts[0]?.text);
      // Only the save that was under way may be ahead of what was reported, or of the file.
      expect([step, lastStep + 1]).toContain(kept);
      expect(lookAt(file, page)).toMatchObject({
        neededRepair: false,
        annotations: [{ contents: String(needsEmbedding ? step : kept) }],
      });
    }
  } finally {
    await close();
  }
}

test.concurrent.each([1, 2, 3, 4])(
  'library %i is killed 25 times while saving: nothing reported is lost, nothing is half there',
  async () => {
    const userData = mkdtempSync(join(tmpdir(), 'killed-'));
    try {
      const store = openStore(userData);
      const id = store.addDocument(await textPdf({}, {}, {}), 3);
      await store.close();
      for (let kill = 0, firstStep = 0; kill < 25; kill++) {
        const lastStep = await workAndKill(userData, id, firstStep);
        await checkLibrary(userData, id, firstStep, lastStep);
        firstStep = lastStep + 2;
      }
    } finally {
      rmSync(userData, { recursive: true });
    }
  },
  180_000,
);
