import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openExternal } from './system-programs.ts';

function installOpener(script: string): void {
  const folder = mkdtempSync(join(tmpdir(), 'opener-'));
  for (const name of ['open', 'xdg-open']) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}`, { mode: 0o755 });
  }
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
}

test('a link counts as opened while the browser that it started is still running', async () => {
  installOpener('while [ -e "$0" ]; do sleep 0.1; done');
  await expect(openExternal('https://lms.example/')).resolves.toBeUndefined();
});

test('a link that nothing opens fails, and its address stays out of the error', async () => {
  installOpener('exit 3');
  const failure = await openExternal('https://lms.example/?token=secret').catch(String);
  expect(failure).toContain('No program could open it');
  expect(failure).not.toContain('secret');
});

test('without a program that opens files, a failure says so', async () => {
  vi.stubEnv('PATH', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  await expect(openExternal('https://lms.example/')).rejects.toMatchObject({ code: 'notOpened' });
});
