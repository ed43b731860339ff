import { readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openChatGPT } from '../../../test/open-chatgpt.ts';

vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  return { ...fs, renameSync: vi.fn(fs.renameSync) };
});

const vaultFiles = (directory: string) => readdirSync(directory).filter((name) => name.startsWith('chatgpt'));

test('accounts outlast a restart, in a file that shows nothing to others', async () => {
  const { auth, directory, signInAs, restart, pages } = await openChatGPT();
  const garam = await signInAs('garam');
  const nameless = await signInAs('mina', { email: '' });
  auth.select(garam);
  await auth.disconnect(nameless);
  expect(restart().vault.accounts()).toEqual([
    { id: garam, label: 'garam@tarvel.example · 1', connected: true, active: true },
    { id: nameless, label: 'ChatGPT account · 2', connected: false, active: false },
  ]);
  expect(pages()[0]?.ext_agent_host_id).toBe(restart().vault.state.hostId);
  const file = join(directory, 'chatgpt.enc');
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, 'latin1')).not.toContain(await auth.accessToken());
});

test('signing in over an unreadable vault keeps its bytes', async () => {
  const { directory, secrets, restart } = await openChatGPT();
  const damaged = secrets.encrypt('{"registrations":"lost"}');
  writeFileSync(join(directory, 'chatgpt.enc'), damaged);
  const auth = restart();
  expect(() => auth.vault.accounts()).toThrow('Mivex could not unlock your saved ChatGPT connection.');
  await auth.connect();
  const [, backup = ''] = vaultFiles(directory);
  expect(backup).toMatch(/^chatgpt\.enc\.recovery-.*\.bak$/);
  expect(readFileSync(join(directory, backup))).toEqual(damaged);
  expect(restart().vault.accounts()).toMatchObject([{ active: true }]);
});

test('a vault that was unreadable only for a while comes back with its accounts', async () => {
  const { directory, secrets, outside, signInAs, restart } = await openChatGPT();
  await signInAs('mina');
  vi.spyOn(secrets, 'decrypt').mockReturnValueOnce('');
  const auth = restart();
  expect(auth.vault.state.activeId).toBeUndefined();
  Object.assign(outside.account, { sub: 'garam', email: 'garam@tarvel.example' });
  await auth.connect();
  expect(auth.vault.accounts()).toHaveLength(2);
  expect(vaultFiles(directory)).toEqual(['chatgpt.enc']);
});

test('when the disk fails, memory and file both stay as they were', async () => {
  const { auth, directory, outside, signInAs, restart } = await openChatGPT();
  const [garam, mina] = [await signInAs('garam'), await signInAs('mina')];
  const before = structuredClone(auth.vault.state);
  const failNextSave = () =>
    vi.mocked(renameSync).mockImplementationOnce(() => {
      throw new Error('No space left');
    });

  failNextSave();
  expect(() => auth.select(garam)).toThrow('No space left');
  failNextSave();
  await expect(auth.disconnect(mina)).rejects.toThrow('No space left');
  outside.answerNext('authorize', ({ url }) => failNextSave() && outside.fetch(url));
  await expect(signInAs('jun')).rejects.toThrow('No space left');

  expect(auth.vault.state).toEqual(before);
  expect(restart().vault.state).toEqual(before);
  expect(vaultFiles(directory)).toEqual(['chatgpt.enc']);
});
