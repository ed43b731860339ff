import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { raiseInKde } from './kde.ts';

/** As KDE answers a search for “Mivex”. */
const windowsFound = ['Mivex notes.txt — Kate', 'Mivex'].map(
  (title, index) => `      struct {
         string "0_{window ${index}}"
         string "${title}"
         string "icon"
         int32 100
         double 0.8
         array [
            dict entry(
               string "subtext"
               variant                   string "Activate running window on Desktop 1"
            )
         ]
      }`,
);

test('of all windows that KDE finds by the title, Mivex’s own comes to the front', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kde-'));
  const script = `#!/bin/sh\necho "$*" >> "$0.asked"\ncat <<'END'\n${windowsFound.join('\n')}\nEND`;
  writeFileSync(join(folder, 'dbus-send'), script, { mode: 0o755 });
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  await raiseInKde('Mivex');
  expect(readFileSync(join(folder, 'dbus-send.asked'), 'utf8')).toMatch(/Run string:0_{window 1} string:\n$/);
});
