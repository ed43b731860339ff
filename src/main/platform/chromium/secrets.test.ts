import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { keychainKey, openSecrets } from './secrets.ts';

const keyringPackage = createRequire(import.meta.url)('@napi-rs/keyring');

beforeEach(() => void vi.stubEnv('PATH', '')); // starts no real KWallet
afterEach(() => void vi.unstubAllEnvs());

/** Behaves as KWallet and GNOME Keyring do through the package, with their errors. Each entry is a conversation. */
class Keyring {
  readonly entries = new Map<string, string>();
  /** Which conversations KWallet misreads. */
  misread: number[] = [];
  /** A keyring by this name is there. */
  collection: string | undefined = 'login';
  refusal = '';
  questions = 0;
  #conversations = 0;

  /** Has it answer from now on. */
  answer(): this {
    const open = (place: string, target?: string) => this.#entry(place, target);
    keyringPackage.AsyncEntry = class {
      constructor(service: string, username: string) {
        Object.assign(this, open(`${service}/${username}`));
      }
      static withTarget = (target: string, service: string, username: string) =>
        open(`${service}/${username}`, target);
    };
    return this;
  }

  #entry(place: string, target?: string) {
    const isMisread = this.misread.includes(++this.#conversations);
    return {
      getSecret: async () => {
        const saved = this.entries.get(place);
        if (saved === undefined) return null;
        this.#ask();
        if (saved && isMisread) throw new Error('Platform failure: Crypto error: Unpad Error');
        return [...Buffer.from(saved)];
      },
      setPassword: async (password: string) => {
        if (!this.collection && !target) throw new Error(`${noAccess}: no result found`);
        this.#ask();
        this.collection ??= target;
        this.entries.set(place, isMisread ? '' : password);
        if (isMisread) throw new Error("Platform failure: DBus error: Can't find session");
      },
    };
  }

  #ask(): void {
    this.questions++;
    if (this.refusal) throw new Error(this.refusal);
  }
}

const noAccess = "Couldn't access platform storage: Secret Service";
const dismissed = `${noAccess}: unlock prompt was dismissed`;
const openMivex = () => openSecrets((make) => keychainKey('Mivex', make));

test('KWallet keeps one key, though it misreads some conversations', async () => {
  vi.stubEnv('KDE_SESSION_VERSION', '6');
  const wallet = new Keyring().answer();
  wallet.misread = [1, 3];
  const key = await keychainKey('Mivex', true);
  expect(key).toHaveLength(32);
  expect(await keychainKey('Mivex', true)).toEqual(key);
});

/** A bus on which one program has every name. */
const oneOwner = () => {
  const folder = mkdtempSync(join(tmpdir(), 'bus-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'dbus-send'), '#!/bin/sh\necho :1.5', { mode: 0o755 });
  return folder;
};

test.each([
  ['6', 'kdewallet', dismissed],
  ['6', 'kdewallet', 'Platform failure: DBus error: Did not receive a reply.'],
  ['6, where GNOME Keyring answers', 'login', dismissed],
  [undefined, 'login', dismissed],
])(
  'in KDE %s, who has no keyring is asked once to make “%s”, and only to save something',
  async (kde, name, refusal) => {
    vi.stubEnv('KDE_SESSION_VERSION', kde?.[0]);
    if (kde?.includes('GNOME')) vi.stubEnv('PATH', oneOwner());
    const keyring = new Keyring().answer();
    Object.assign(keyring, { collection: undefined, refusal });
    const secrets = openMivex();
    await secrets.unlock(true);
    expect(keyring.questions).toBe(0);
    await secrets.unlockToSave();
    await secrets.unlock();
    expect(keyring.questions).toBe(1);
    expect(secrets.available()).toBe(false);

    keyring.refusal = '';
    await secrets.unlockToSave();
    expect(secrets.decrypt(secrets.encrypt('token'))).toBe('token');
    expect(keyring.collection).toBe(name);
  },
);

test('where two keyrings answer in turn, the second gets no key for what the first one protects', async () => {
  const first = new Keyring().answer();
  const before = openMivex();
  await before.unlockToSave();
  const token = before.encrypt('token');

  const second = new Keyring().answer();
  const meanwhile = openMivex();
  await meanwhile.unlock(true);
  expect(meanwhile.available()).toBe(true); // so that the student is asked for a new token
  expect(() => meanwhile.decrypt(token)).toThrow();
  expect(second.entries.size).toBe(0);

  first.answer();
  const after = openMivex();
  await after.unlock();
  expect(after.decrypt(token)).toBe('token');
});
