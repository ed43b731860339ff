import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openExternal, revealFile } from './system-programs.ts';

/** Returns the folder in which it lies. */
function installOpener(script: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'opener-'));
  for (const name of ['open', 'xdg-open', 'dbus-send']) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}`, { mode: 0o755 });
  }
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  return folder;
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

test.runIf(process.platform === 'linux').each([
  ['marks it', 0, undefined],
  ['can’t mark it, but open its folder', 1, '/home/김민지, 1/files'],
])('a stored file is shown by a file manager that %s', async (_, code, opened) => {
  const folder = installOpener(`echo "$*" > "$0.asked"
    case $0 in *dbus-send) exit ${code} ;; esac`);
  await revealFile('/home/김민지, 1/files/a.pdf');
  const asked = (name: string) => {
    const file = join(folder, `${name}.asked`);
    return existsSync(file) ? readFileSync(file, 'utf8').trim() : undefined;
  };
  expect(asked('dbus-send')).toMatch(
    / array:string:file:\/\/\/home\/[%A-F0-9]+%2C%201\/files\/a\.pdf string:$/,
  );
  expect(asked('xdg-open')).toBe(opened);
});

test.each([
  [['Google Chrome'], 'Google Chrome', 'Google Chrome', '-na {apps}/Google Chrome.app --args'],
  [['Google Chrome', 'Chromium'], 'Google Chrome', 'Chromium', ''],
  [['Google Chrome', 'Chromium'], 'Chromium', 'Google Chrome', ''],
  [['Brave Browser', 'Google Chrome'], 'Safari', 'Brave Browser', ''],
])('of %j, with links opening in %s, the window is %s', async (installed, own, window, options) => {
  installOpener(`echo "$*" > "$0.asked"`);
  const home = mkdtempSync(join(tmpdir(), 'mac-'));
  const apps = join(home, 'Applications');
  const programOf = (name: string) => join(apps, `${name}.app/Contents/MacOS/${name}`);
  for (const name of installed) {
    mkdirSync(dirname(programOf(name)), { recursive: true });
    writeFileSync(programOf(name), '', { mode: 0o755 });
  }
  writeFileSync(join(home, 'osascript'), `#!/bin/sh\necho '/Applications/${own}.app'`, { mode: 0o755 });
  const [opener = ''] = (process.env.PATH ?? '').split(delimiter);
  vi.stubEnv('PATH', home + delimiter + process.env.PATH);
  vi.stubEnv('HOME', home);
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }));
  onTestFinished(() => {
    vi.unstubAllGlobals();
    rmSync(home, { recursive: true });
  });
  vi.resetModules(); // the student's browser is asked for once
  const { findBrowser } = await import('./find-browser.ts');
  expect(findBrowser()).toBe(programOf(window));
  const link = 'https://lms.example/';
  await (await import('./system-programs.ts')).openExternal(link);
  const asked = readFileSync(join(opener, 'open.asked'), 'utf8').trim();
  expect(asked).toBe(`${options.replace('{apps}', apps)} ${link}`.trim());
});
