import { mkdtempSync, rmSync } from 'node:fs';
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
