import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimInstance } from './single-instance.ts';

test('a start just after closing takes the place of the program that is still ending', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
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
  const folder = mkdtempSync(join(tmpdir(), 'instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'instance.lock'), 'garbled '.repeat(100));
  const claimed = await claimInstance(folder, () => true);
  expect(claimed).not.toBeNull();
  expect(await claimInstance(folder, () => true)).toBeNull();
  claimed?.release();
});
