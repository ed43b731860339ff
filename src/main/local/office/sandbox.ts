import { type ChildProcessByStdio, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Writable } from 'node:stream';
import { promisify } from 'node:util';
import { abortable } from '#shared/abortable';

export const LIMIT_MS = 120_000;
const MAX_OUTPUT_BYTES = 2 ** 20;

const macSandbox = '/usr/bin/sandbox-exec';
const noNetwork =
  '(version 1)(allow default)(deny network-outbound (remote ip))(deny network-inbound (local ip))';

/**
 * Reads the converter's process group from its input, and kills the group when the input ends. That also happens
 * when the host is killed, so nothing of a conversion outlives the host.
 */
const cleanUp = `
  read group && { read nothing; kill -s KILL -- "-$group"; }
  rm -rf -- "$1" || { sleep 1; rm -rf -- "$1"; }`;

/** What to put before a command so that it has no network, where the system offers that. */
async function withoutNetwork(): Promise<string[]> {
  if (existsSync(macSandbox)) return [macSandbox, '-p', noNetwork];
  return promisify(execFile)('unshare', ['-rn', 'true']).then(
    () => ['unshare', '-rn'],
    () => [],
  );
}

export type Command = [program: string, ...options: string[]];

interface Sandbox {
  folder: string;
  /** Runs the one program of this sandbox. Fails unless it ends well, in time, and without flooding its output. */
  run(command: Command, signal: AbortSignal): Promise<void>;
}

/** Gives `work` a private folder. When this settles, the folder and all that was started in it are gone. */
export async function withSandbox<Result>(work: (sandbox: Sandbox) => Promise<Result>): Promise<Result> {
  const prefix = await withoutNetwork();
  const folder = await mkdtemp(join(tmpdir(), 'mivex-office-'));
  const cleaner = spawn('/bin/sh', ['-c', cleanUp, 'sh', folder], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  const cleaned = once(cleaner, 'exit').catch((error) => console.error('Could not clean up:', error));
  cleaner.stdin.on('error', () => {}); // it has ended already
  try {
    return await work({
      folder,
      run: (command, signal) => run([...prefix, ...command], folder, cleaner, signal),
    });
  } finally {
    cleaner.stdin.end();
    await cleaned;
  }
}

function run(
  [program = '', ...options]: string[],
  folder: string,
  cleaner: ChildProcessByStdio<Writable, null, null>,
  signal: AbortSignal,
): Promise<void> {
  signal.throwIfAborted();
  // In a group of its own: soffice is a script, and killing that alone would leave the real program running.
  const child = spawn(program, options, {
    cwd: folder,
    env: { ...process.env, TMPDIR: folder },
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  if (child.pid) cleaner.stdin.write(`${child.pid}\n`);
  let timer: NodeJS.Timeout;
  const ended = new Promise<void>((resolve, reject) => {
    timer = setTimeout(() => reject(new Error('The converter has run out of time.')), LIMIT_MS);
    child.on('error', reject);
    child.on('exit', (code, killedBy) => {
      if (code === 0) resolve();
      else reject(new Error(`The converter has ended with ${killedBy ?? code}.`));
    });
    for (const output of [child.stdout, child.stderr]) {
      let length = 0;
      output.on('data', (piece: Buffer) => {
        length += piece.length;
        if (length > MAX_OUTPUT_BYTES) reject(new Error('The converter prints too much.'));
      });
    }
  });
  return abortable(ended, signal).finally(() => clearTimeout(timer));
}
