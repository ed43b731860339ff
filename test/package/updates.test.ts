// From a published folder on the web to the version that the launcher starts.
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { addFeed, type Publisher, readPublisher, writeUpdate } from '../../scripts/package/feed.ts';
import { openInstallation } from '../../src/main/updates/installation.ts';
import { archiveOf, feedFile } from '../../src/main/updates/release.ts';
import { unpack } from '../../src/main/updates/unpack.ts';
import type { Patience } from '../../src/main/updates/web-feed.ts';
import { temporaryDirectory } from '../local-backend.ts';
import { type Ending, fillVersion, install } from './installed.ts';
import { newKey, serveFolder } from './publisher.ts';

/** What goes wrong while files are written, and at which step: the power fails, or the disk is full. */
const disk = vi.hoisted(() => ({
  fault: undefined as 'no power' | 'no space' | undefined,
  stepsLeft: 0,
  fail: () => {},
  /** Those that a failed power leaves open. */
  handles: [] as { close(): Promise<void> }[],
}));

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>();
  /** Without power nothing returns any more, so that no code can clean up. */
  const step = async (needsSpace: boolean, half = async () => {}) => {
    if (!disk.fault || disk.stepsLeft-- > 0) return;
    disk.fail();
    if (disk.fault === 'no power') {
      if (disk.stepsLeft === -1) await half();
      await new Promise(() => {});
    }
    if (needsSpace) throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' });
  };
  const open: typeof fs.open = async (path, flags, mode) => {
    await step(flags !== 'r');
    const handle = await fs.open(path, flags, mode);
    if (disk.fault === 'no power') disk.handles.push(handle);
    const append = handle.appendFile.bind(handle);
    handle.appendFile = async (data: Uint8Array) => {
      await step(true, () => append(data.subarray(0, data.length / 2)));
      return append(data);
    };
    return handle;
  };
  const mkdir = async (...options: Parameters<typeof fs.mkdir>) => {
    await step(true);
    return fs.mkdir(...options);
  };
  const rename: typeof fs.rename = async (...paths) => {
    await step(false);
    return fs.rename(...paths);
  };
  const rm: typeof fs.rm = async (...options) => {
    await step(false);
    return fs.rm(...options);
  };
  return { ...fs, open, mkdir, rename, rm };
});

const privateKey = newKey();

/** A folder on the web, and a package of version 1.0.0 that asks it for updates. */
async function publishAndInstall() {
  const { folder, server, url } = await serveFolder();
  const publisher: Publisher = { url, privateKey, notes: 'Quicker.\n"Calmer."' };
  const mivex = install('1.0.0');
  let patience: Patience | undefined;
  await addFeed(mivex.packageFolder, publisher);

  /** As the running program. */
  function open() {
    const place = { folder: mivex.packageFolder, userData: mivex.data, fetch };
    const installation = openInstallation({ ...place, patience });
    if (!installation?.feed) throw new Error('The package has no feed.');
    return { ...installation, feed: installation.feed };
  }
  return {
    folder,
    publisher,
    mivex,
    server,
    open,
    async publish(version: string, ending: Ending = 'works', privateKey = publisher.privateKey) {
      const source = temporaryDirectory();
      fillVersion(source, version, ending);
      mkdirSync(join(source, 'renderer/assets'), { recursive: true });
      writeFileSync(join(source, 'renderer/assets/page.js'), randomBytes(300_000));
      await writeUpdate(source, folder, { ...publisher, privateKey });
      return source;
    },
    change(file: string, change: (text: string) => string) {
      const path = join(folder, file);
      writeFileSync(path, change(readFileSync(path, 'latin1')), 'latin1');
    },
    loosePatience() {
      patience = { silence: 300, whole: 3000 };
    },
    async update({ feed } = open()) {
      const release = await feed.check();
      if (!release) return;
      await feed.download();
      expect(await feed.stage()).toBe('update-downloaded');
      return release;
    },
  };
}
type Setting = Awaited<ReturnType<typeof publishAndInstall>>;

const filesOf = (folder: string) =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => statSync(join(folder, name)).isFile())
      .map((name) => [
        name,
        [statSync(join(folder, name)).mode & 0o100, readFileSync(join(folder, name), 'hex')],
      ]),
  );

test.each(['updates.example:8443/x', 'file:///srv/mivex', 'C:/mivex', 'https://'])(
  'no package is made that would ask %s for updates',
  (url) => {
    const publish = () => readPublisher({ MIVEX_UPDATE_URL: url, MIVEX_UPDATE_KEY: 'key.pem' });
    expect(publish).toThrow('is no address');
  },
);

test('an update arrives whole and starts next; the one before it stays, and older ones go once it starts again', async () => {
  const setting = await publishAndInstall();
  const { mivex } = setting;
  const first = await setting.publish('1.9.0');
  expect(await setting.update()).toMatchObject({ version: '1.9.0', notes: 'Quicker.\n"Calmer."' });
  expect(filesOf(join(mivex.versions, '1.9.0'))).toEqual(filesOf(first));
  expect(await mivex.run()).toEqual(['1.9.0', 0]);

  await setting.publish('1.10.0');
  await setting.update();
  expect(await mivex.run()).toEqual(['1.10.0', 0]);
  await setting.publish('1.11.0');
  await setting.update();
  expect(await mivex.run()).toEqual(['1.11.0', 0]);
  const folder = join(mivex.versions, '1.11.0');
  const startAgain = () => openInstallation({ folder, userData: mivex.data, fetch })?.confirm();
  rmSync(join(mivex.versions, '1.11.0.ran'));
  startAgain();
  expect(readdirSync(mivex.versions)).toContain('1.9.0');
  startAgain();
  await vi.waitFor(() =>
    expect(readdirSync(mivex.versions).sort()).toEqual(['1.10.0', '1.10.0.ran', '1.11.0', '1.11.0.ran']),
  );
  mivex.add('1.11.0', 'crashes');
  expect(await mivex.run()).toEqual(['1.11.0', '1.10.0 not 1.11.0', 0]);
});

test.runIf(process.getuid?.() === 0)('an update can be made with any account number', async () => {
  const { publisher, folder } = await publishAndInstall();
  const source = temporaryDirectory();
  fillVersion(source, '1.1.0', 'works');
  execFileSync('chown', ['-R', '3000000:3000000', source]);
  await writeUpdate(source, folder, publisher);
});

test('a version that crashes is neither started nor offered again', async () => {
  const setting = await publishAndInstall();
  await setting.publish('1.1.0', 'crashes');
  await setting.update();
  expect(await setting.mivex.run()).toEqual(['1.1.0', '1.0.0 not 1.1.0', 0]);
  rmSync(join(setting.mivex.versions, '1.1.0.failed'));
  vi.stubEnv('MIVEX_FAILED_VERSIONS', '1.1.0');
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(setting.open().confirm()).toBe('1.1.0');
  expect(await setting.mivex.run()).toEqual(['1.0.0', 0]);
  expect(await setting.update()).toBeUndefined();
  await setting.publish('1.1.1');
  expect(await setting.update()).toMatchObject({ version: '1.1.1' });
});

test('a version that worked and has lost a file since gives way, and can be had again', async () => {
  const setting = await publishAndInstall();
  const source = await setting.publish('1.1.0');
  await setting.update();
  await setting.mivex.run();
  setting.mivex.add('1.1.0', 'crashes');
  expect(await setting.mivex.run()).toEqual(['1.1.0', '1.0.0 not 1.1.0', 0]);
  rmSync(join(setting.mivex.versions, '1.1.0.failed'));
  vi.stubEnv('MIVEX_FAILED_VERSIONS', '1.1.0');
  onTestFinished(() => void vi.unstubAllEnvs());
  setting.open().confirm();
  await setting.update();
  expect(filesOf(join(setting.mivex.versions, '1.1.0'))).toEqual(filesOf(source));
  expect(await setting.mivex.run()).toEqual(['1.1.0', 0]);
});

const unsigned = 'isn’t signed';
const damaged = 'didn’t arrive as it was signed';
const silent = 'doesn’t answer';
const archive = archiveOf('1.1.0');

/** Answers the archive's request in place of the folder; the feed itself is served. */
function answerArchive({ server }: Setting, answer: RequestListener) {
  const [serve] = server.listeners('request') as RequestListener[];
  server.removeAllListeners('request');
  server.on('request', (request, response) =>
    (request.url === `/${archive}` ? answer : serve)?.(request, response),
  );
}

test.each<[string, (setting: Setting) => unknown, string | undefined]>([
  ['an older version', ({ publish }) => publish('0.9.0'), undefined],
  ['the same version', ({ publish }) => publish('1.0.0'), undefined],
  ['another key', ({ publish }) => publish('1.1.0', 'works', newKey()), unsigned],
  [
    'an old file as a new one',
    ({ change }) => change(feedFile, (feed) => feed.replaceAll('1.1.0', '1.2.0')),
    unsigned,
  ],
  ['other notes', ({ change }) => change(feedFile, (feed) => feed.replace('Calmer', 'Louder')), unsigned],
  ['another size', ({ change }) => change(feedFile, (feed) => feed.replace(/size: ./, '$&0')), unsigned],
  ['no signature', ({ change }) => change(feedFile, (feed) => feed.replace(/signature.*/, '')), unsigned],
  [
    'a page that isn’t a feed',
    ({ change }) => change(feedFile, () => '<html>Sign in to this network'),
    unsigned,
  ],
  ['a feed without an end', ({ change }) => change(feedFile, (feed) => feed.padEnd(200_000)), 'too large'],
  [
    'a changed byte',
    ({ change }) => change(archive, (text) => `${text.slice(0, -9)}!${text.slice(-8)}`),
    damaged,
  ],
  ['a longer archive', ({ change }) => change(archive, (text) => `${text}!`), damaged],
  ['a shorter archive', ({ change }) => change(archive, (text) => text.slice(1)), damaged],
  ['silence', ({ server }) => server.removeAllListeners('request'), silent],
  ['silence half-way', (setting) => answerArchive(setting, (_, response) => response.write('x')), silent],
  [
    'a drip without an end',
    (setting) =>
      answerArchive(setting, (_, response) => {
        const drip = setInterval(() => response.write('x'), 50);
        response.on('close', () => clearInterval(drip));
      }),
    silent,
  ],
  [
    'a connection that breaks',
    (setting) => answerArchive(setting, (_, response) => response.write('x', () => response.destroy())),
    'terminated',
  ],
])('%s from the feed leaves the old version as it is', async (_, spoil, failure) => {
  const setting = await publishAndInstall();
  await setting.publish('1.1.0');
  await spoil(setting);
  if (failure === silent) setting.loosePatience();
  const outcome = setting.update().then(String, String);
  expect(await outcome).toEqual(failure === undefined ? 'undefined' : expect.stringContaining(failure));
  expect(readdirSync(setting.mivex.versions)).toEqual([]);
  expect(await setting.mivex.run()).toEqual(['1.0.0', 0]);
});

/** An entry of an archive as another program could write it. */
function entry(name: string, kind: string, link = ''): Buffer {
  const header = Buffer.alloc(512);
  header.write(name);
  header.write('0000755', 100);
  header.write('00000000000', 124);
  header.write(' '.repeat(8), 148);
  header.write(kind, 156);
  header.write(link, 157);
  header.write('ustar', 257);
  const sum = header.reduce((total, byte) => total + byte, 0);
  header.write(`${sum.toString(8).padStart(6, '0')}\0 `, 148);
  return header;
}

test.each<[string, Buffer[], string]>([
  ['a path up', [entry('main/../../../above', '0')], 'a file named'],
  ['a path from the root', [entry(`${tmpdir()}/above`, '0')], 'a file named'],
  ['a link', [entry('main', '2', '../..'), entry('main/above', '0')], 'no plain file'],
  ['a hard link', [entry('above', '1', '../../../log')], 'no plain file'],
  ['a device', [entry('null', '3')], 'no plain file'],
  ['a file twice', [entry('main', '0'), entry('main', '0')], 'EEXIST'],
  ['no end', [entry('main', '0')], 'ends too soon'],
])('an archive with %s is refused', async (_, entries, reason) => {
  const root = temporaryDirectory();
  const file = join(root, 'archive');
  writeFileSync(file, gzipSync(Buffer.concat([...entries, Buffer.alloc(entries.length > 1 ? 1024 : 0)])));
  await expect(unpack(file, join(root, 'a/b/c'))).rejects.toThrow(reason);
  const made = readdirSync(root, { recursive: true, encoding: 'utf8' });
  expect(made.filter((name) => !/^(archive|a(\/b(\/c(\/main)?)?)?)$/.test(name))).toEqual([]);
});

test.each(['no power', 'no space'] as const)(
  'an update that meets %s at any step leaves a whole version, and can be had again',
  async (fault) => {
    const setting = await publishAndInstall();
    const { mivex } = setting;
    const source = await setting.publish('1.1.0');
    let isDone = false;
    for (let step = 0; !isDone; step++) {
      const failed = new Promise((resolve) => Object.assign(disk, { fault, stepsLeft: step, fail: resolve }));
      const update = setting.update();
      update.catch(() => {});
      await Promise.race([failed, update]);
      if (fault === 'no space') await update.catch(() => {});
      isDone = disk.stepsLeft >= 0;
      disk.fault = undefined;
      await Promise.all(disk.handles.splice(0).map((handle) => handle.close()));

      const [version] = await mivex.run();
      expect(['1.0.0', '1.1.0']).toContain(version);
      if (isDone) expect(version).toBe('1.1.0');
      if (version === '1.1.0') expect(filesOf(join(mivex.versions, version))).toEqual(filesOf(source));
      else {
        if (fault === 'no space') expect(readdirSync(mivex.versions)).toEqual(['1.0.0.ran']);
        expect(await setting.update()).toBeDefined();
      }
      rmSync(mivex.versions, { recursive: true });
      mkdirSync(mivex.versions);
    }
  },
);
