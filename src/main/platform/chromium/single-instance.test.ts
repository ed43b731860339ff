import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { listenLocally } from './local-port.ts';
import { claimInstance } from './single-instance.ts';

function emptyFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test('a start just after closing takes the place of the program that is still ending', async () => {
  const folder = emptyFolder();
  const hasNoWindow = vi.fn(() => false);
  const first = await claimInstance(folder, hasNoWindow);
  const second = claimInstance(folder, () => true);
  await expect.poll(() => hasNoWindow).toHaveBeenCalled();
  first?.release();
  const claimed = await second;
  expect(claimed).not.toBeNull();
  expect(await claimInstance(folder, () => true)).toBeNull();
  claimed?.release();
});

test('a garbled lock keeps nobody out, and still locks', async () => {
  const folder = emptyFolder();
  writeFileSync(join(folder, 'instance.lock'), 'garbled '.repeat(100));
  const claimed = await claimInstance(folder, () => true);
  expect(claimed).not.toBeNull();
  expect(await claimInstance(folder, () => true)).toBeNull();
  claimed?.release();
});

test('of several starts at once one gets the folder, at the first time and later', async () => {
  const folder = emptyFolder();
  for (const time of ['first', 'second']) {
    const claims = await Promise.all([1, 2, 3].map(() => claimInstance(folder, () => true)));
    const [winner, ...others] = claims.filter((claim) => claim !== null);
    expect(others, time).toEqual([]);
    await winner?.lock();
    winner?.release();
  }
});

test('a stranger at the remembered port, who says nothing, keeps nobody out', async () => {
  const folder = emptyFolder();
  const before = await claimInstance(folder, () => true);
  before?.release();
  const stranger = createServer();
  onTestFinished(() => void stranger.close());
  await listenLocally(stranger, Number(readFileSync(join(folder, 'instance.port'), 'utf8')));
  const claimed = await claimInstance(folder, () => true);
  expect(claimed).not.toBeNull();
  expect(await claimInstance(folder, () => true)).toBeNull();
  claimed?.release();
});
