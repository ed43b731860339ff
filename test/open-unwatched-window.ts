import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Browser } from '../src/main/platform/chromium/browser.ts';
import { until } from './desktop/until.ts';
import { measuredSemester, startHost } from './open-window.ts';
import { openOutsideWorld } from './stand-ins/index.ts';

/** As `openWindow`, for measuring: Playwright's network log would copy every byte that crosses the bridge. */
export async function openUnwatchedWindow(deviceScaleFactor: number) {
  const { catalog, ...student } = measuredSemester;
  const [userData, outside] = await Promise.all([
    mkdtemp(join(tmpdir(), 'mivex-')),
    openOutsideWorld({ catalog }),
  ]);
  const start = { ...student, student: 'semester', userData, networkPort: outside.port } as const;
  const host = startHost(start, outside.signIn);
  const address = await host.address;
  const browser = new Browser(join(userData, 'window'), [
    `--app=${address}`,
    '--headless=new',
    '--disable-gpu',
    '--window-size=1440,940',
    `--force-device-scale-factor=${deviceScaleFactor}`,
  ]);
  const targetId = await until(async () => {
    const { targetInfos } = await browser.send('Target.getTargets');
    const shown = targetInfos.find(({ type, title }) => type === 'page' && title.includes('Mivex'));
    if (!shown) throw new Error('Mivex has no window.');
    return shown.targetId;
  });
  const page = browser.session(
    (await browser.send('Target.attachToTarget', { targetId, flatten: true })).sessionId,
  );
  // Until the app's frame is rendered, a change of the address has no effect.
  await until(async () => {
    const expression = "document.getElementById('desktop-sidebar') !== null";
    const { result } = await page.send('Runtime.evaluate', { expression });
    if (!result.value) throw new Error('Mivex shows no frame.');
  });

  return {
    userData,
    outside,
    host,
    page,
    /** `work` travels as text: it can use nothing but its argument. */
    async evaluate<Argument, Result>(
      work: (argument: Argument) => Promise<Result>,
      argument: Argument,
    ): Promise<Result> {
      const expression = `(${work})(${JSON.stringify(argument)})`;
      const answer = await page.send('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
      });
      if (answer.exceptionDetails) throw new Error(answer.result.description);
      return answer.result.value;
    },
    /** The host's and the browser's. */
    async processIds(): Promise<number[]> {
      const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
      return [Number(host.pid), ...processInfo.map(({ id }) => id)];
    },
    async [Symbol.asyncDispose]() {
      await Promise.all([host.tell('end'), browser.close()]);
      outside.close();
      await rm(userData, { recursive: true, maxRetries: 5 });
    },
  };
}
