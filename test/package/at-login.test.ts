import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryDirectory } from '../local-backend.ts';

test.each([
  ['that the student has named', { MIVEX_USER_DATA: 'named', XDG_CONFIG_HOME: 'config' }, 'named'],
  ['beside other settings', { XDG_CONFIG_HOME: 'config' }, 'config/Mivex'],
  ['in the home', {}, '.config/Mivex'],
])('a login starts the reminders of the library %s, and nothing where none wait', (_, places, library) => {
  const home = join(temporaryDirectory(), '내 집');
  const keeper = join(home, library, 'reminders/keeper.sh');
  mkdirSync(join(keeper, '..'), { recursive: true });
  copyFileSync('scripts/package/linux/at-login', join(home, 'at-login'));
  const named = Object.entries(places).map(([name, folder]) => [name, join(home, folder)]);
  const logIn = () =>
    execFileSync(join(home, 'at-login'), {
      env: { PATH: process.env.PATH, HOME: home, ...Object.fromEntries(named) },
      encoding: 'utf8',
    });
  expect(logIn()).toBe('');
  writeFileSync(keeper, 'keep_reminders() { echo "$0|$1"; }');
  expect(logIn()).toBe(`${keeper}|${join(home, 'mivex')}\n`);
});
