import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { prepareProfile } from './profile.ts';

test.each([
  ['{"download":{"default_directory":"/papers"}}', { download: { default_directory: '/papers' } }],
  ['{"credentials_enable_service":true,"zoom":2}', { zoom: 2 }],
  ['{"downl', {}],
])('a profile with %s keeps its settings, and no passwords', (preferences, kept) => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  const inProfile = (name = '') => join(profile, 'Default', name);
  mkdirSync(inProfile());
  writeFileSync(inProfile('Preferences'), preferences);
  writeFileSync(inProfile('Login Data'), 'a token');
  prepareProfile(profile, 'chromium');
  const prepared = JSON.parse(readFileSync(inProfile('Preferences'), 'utf8'));
  expect(prepared).toMatchObject({ ...kept, credentials_enable_service: false });
  expect(existsSync(inProfile('Login Data'))).toBe(false);
});

test.each([
  ['this-machine-before-1234', []],
  [`${hostname()}-1234`, ['SingletonLock']],
])("a browser's lock of %s leaves %j", (owner, left) => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  symlinkSync(owner, join(profile, 'SingletonLock'));
  prepareProfile(profile, 'chromium');
  expect(readdirSync(profile).filter((name) => name.startsWith('Singleton'))).toEqual(left);
});

test('on a Mac, a browser keeps its profile when another one is installed beside it', () => {
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }));
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => {
    vi.unstubAllGlobals();
    rmSync(folder, { recursive: true });
  });
  const start = (program: string) =>
    basename(prepareProfile(join(folder, 'window'), `/Applications/${program}`));
  expect(['Google Chrome', 'Chromium', 'Google Chrome', 'Chromium'].map(start)).toEqual([
    'window',
    'window Chromium',
    'window',
    'window Chromium',
  ]);
});
