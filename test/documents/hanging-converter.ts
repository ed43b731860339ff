import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, vi } from 'vitest';

/** A zombie process doesn't count as running. */
const isRunning = (pid: string) =>
  /^\s*[^Z\s]/.test(spawnSync('ps', ['-o', 'stat=', '-p', pid]).stdout.toString());

/** Takes LibreOffice's place for one test. Like the real one, it is a script that starts the program proper. */
export function hangingConverter() {
  const home = mkdtempSync(join(tmpdir(), 'converter-'));
  const [script, report] = [join(home, 'soffice'), join(home, 'report')];
  writeFileSync(
    script,
    `#!/bin/sh\nsleep 300 &\necho "$!:$PWD" > ${report}.new\nmv ${report}.new ${report}\nwait`,
    { mode: 0o700 },
  );
  vi.stubEnv('MIVEX_SOFFICE', script);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true });
  });
  return {
    /** Waits for the next conversion. Returns a function that lists which of its processes and files are left. */
    async started(): Promise<() => string[]> {
      await expect.poll(() => existsSync(report)).toBe(true);
      const [pid = '', folder = ''] = readFileSync(report, 'utf8').trim().split(':');
      rmSync(report);
      const leftovers = () =>
        [isRunning(pid) ? ['process'] : [], existsSync(folder) ? ['folder'] : []].flat();
      expect(leftovers()).toEqual(['process', 'folder']);
      return leftovers;
    },
  };
}
