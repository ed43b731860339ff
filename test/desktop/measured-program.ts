import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { WebSocket } from 'ws';
import { findBrowser } from '../../src/main/platform/chromium/find-browser.ts';
import { blankAddress, proxiedOrigin } from '../../src/main/platform/chromium/page-server.ts';
import { filledSemester } from '../host/semester-copy.ts';
import { openDisplay } from './display.ts';
import { until } from './until.ts';

/** Runs a function in the window. Playwright would copy every byte of the bridge for its network log. */
async function inPage<Result>(portFile: string, work: () => Promise<Result>): Promise<Result> {
  const page = await until(async () => {
    const port = Number.parseInt(readFileSync(portFile, 'utf8'), 10);
    const list = await fetch(`http://127.0.0.1:${port}/json/list`);
    const targets: { type: string; url: string; webSocketDebuggerUrl: string }[] = await list.json();
    const shown = targets.find(
      ({ type, url }) => type === 'page' && url.startsWith(proxiedOrigin) && url !== blankAddress,
    );
    if (!shown) throw new Error('Mivex has no window.');
    return new WebSocket(shown.webSocketDebuggerUrl);
  });
  await once(page, 'open');
  const params = { expression: `(${work})()`, awaitPromise: true, returnByValue: true };
  page.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }));
  const [answer] = await once(page, 'message', { signal: AbortSignal.timeout(180_000) });
  page.close();
  const { result, exceptionDetails } = JSON.parse(answer).result;
  if (exceptionDetails) throw new Error(result.description);
  return result.value;
}

/** The built program in its own window, on a folder that holds the demo's semester. */
export async function openMeasuredProgram() {
  filledSemester('studied'); // which can take longer than a window is waited for
  const display = process.platform === 'linux' && !process.env.DISPLAY ? await openDisplay() : undefined;
  const folder = mkdtempSync(join(tmpdir(), 'mivex-bench-'));
  const userData = join(folder, 'user-data');
  const portFile = join(userData, 'window', 'DevToolsActivePort');

  // The program finds this browser first: the same one, but with a way in for the measurements.
  const launcher = `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 $FLAGS "$@"`;
  writeFileSync(join(folder, 'chromium'), launcher, { mode: 0o755 });
  const env = { ...process.env, MIVEX_USER_DATA: userData, PATH: folder + delimiter + process.env.PATH };
  const ended = new AbortController();

  function start({ command = [process.execPath, 'dist/main/index.cjs'], browserFlags = '' } = {}) {
    const [program = '', ...options] = command;
    rmSync(portFile, { force: true });
    const started = Date.now();
    // npm's shell passes no signal on: as with Ctrl+C in a terminal, it must reach the whole group.
    const detached = program === 'npm';
    const host = spawn(program, options, {
      env: { ...env, FLAGS: browserFlags },
      stdio: 'inherit',
      detached,
    });
    const exited = once(host, 'exit');
    function interrupt() {
      if (!detached) host.kill('SIGINT');
      else if (host.pid && host.exitCode === null && !host.signalCode) process.kill(-host.pid, 'SIGINT');
    }
    ended.signal.addEventListener('abort', interrupt);
    host.once('exit', () => ended.signal.removeEventListener('abort', interrupt));
    async function end() {
      interrupt();
      await exited;
    }
    return { started, end };
  }

  const demo = start({ command: [process.execPath, 'dist/demo/demo.js'] });
  await until(() => inPage(portFile, async () => {}));
  await demo.end();

  return {
    userData,
    start,
    inPage: <Result>(work: () => Promise<Result>) => inPage(portFile, work),
    [Symbol.dispose]() {
      ended.abort();
      display?.close();
      rmSync(folder, { recursive: true, maxRetries: 5 });
    },
  };
}
