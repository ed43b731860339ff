import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, readdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { chromium } from 'playwright';
import { onTestFinished } from 'vitest';
import { browserOptions } from '../browser.ts';
import { button } from '../controls.ts';
import { temporaryDirectory } from '../local-backend.ts';
import { openStore } from '../pdfs/store.ts';

/** A folder that every user may enter. */
export function openDirectory(): string {
  const folder = temporaryDirectory();
  chmodSync(folder, 0o755);
  return folder;
}

/** The machine's commands, and no Node among them. */
function pathWithoutNode(): string {
  const folder = openDirectory();
  for (const command of readdirSync('/usr/bin'))
    if (!/^(node|npm|npx)/.test(command)) symlinkSync(join('/usr/bin', command), join(folder, command));
  return folder;
}

/**
 * The home of a student who has packed Mivex from `launcher`, and nothing else. Without a display, so that this browser
 * is its window.
 */
export async function openHome(launcher: string) {
  const home = temporaryDirectory();
  const userData = join(home, '.config/Mivex');
  // Tests may run as root, and no student does.
  const student = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {};
  const handOver = () => {
    if (student.uid) execFileSync('chown', ['-R', `${student.uid}:${student.gid}`, home]);
  };
  const PATH = pathWithoutNode();
  const browser = await chromium.launch(browserOptions);
  onTestFinished(() => browser.close());
  const context = await browser.newContext({ locale: 'en', viewport: { width: 1440, height: 940 } });
  const { database, close } = openStore(userData);
  const onboarded_at = new Date().toISOString();
  database.update('profiles', database.userId, { onboarded_at, tutorial_step: 'completed' });
  await close();
  handOver();

  function start() {
    const mivex = spawn(launcher, {
      ...student,
      cwd: '/',
      // What a student who also programs may have set for all programs.
      env: {
        HOME: home,
        PATH,
        LANG: 'en_US.UTF-8',
        LOG: '/dev/null',
        NODE_OPTIONS: '--import ./my-tools.js',
      },
      detached: true,
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const lines = createInterface(mivex.stdout)[Symbol.asyncIterator]();
    const end = async (signal: NodeJS.Signals) => {
      if (mivex.exitCode !== null || mivex.signalCode) return;
      const ended = once(mivex, 'exit');
      process.kill(-Number(mivex.pid), signal);
      await ended;
    };
    onTestFinished(() => end('SIGKILL'));
    return {
      /** As when the student logs out, or the power fails. */
      end,
      /** Of the version that comes next. */
      async window() {
        const { value } = await lines.next();
        const [address] = /http\S+/.exec(value ?? '') ?? [];
        if (!address) throw new Error(`Mivex has no window: ${value}`);
        for (const page of context.pages()) await page.close();
        const page = await context.newPage();
        const goto = async (path: string) => void (await page.goto(new URL(path, address).href));
        await goto(address);
        return { page, goto, userData, update: () => button(page, 'Restart to Update').click() };
      },
    };
  }
  return {
    userData,
    versions: join(userData, 'versions'),
    start,
    /** Call this after the test itself has written there. */
    handOver,
  };
}
