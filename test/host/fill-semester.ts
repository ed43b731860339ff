// Fills the folder that it is given with the demo's semester, and ends. `copySemester` runs it.
import { resolve } from 'node:path';
import { chromiumPlatform } from '../../src/main/platform/chromium/index.ts';
import { openOutsideWorld } from '../stand-ins/index.ts';
import { runWithStandIns } from './index.ts';
import { fillSemester } from './semester.ts';
import { study } from './studied/index.ts';

const [folder = '', stage] = process.argv.slice(2);
const outside = await openOutsideWorld({ publishesLate: true });

process.exit(
  await runWithStandIns({
    platform: chromiumPlatform({ tellAddress() {} }),
    userData: resolve(folder),
    fetch: outside.fetch,
    system: () => ({ openExternal: async (url) => void (await outside.signIn(url)) }),
    async beforeWindow(host) {
      await fillSemester(host);
      if (stage === 'studied') await study(host);
      setImmediate(() => host.window.close()); // once it is open
    },
  }),
);
