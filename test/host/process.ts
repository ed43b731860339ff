// The host of a story, in a process of its own: test/open-window.ts starts and steers it.
import { monitorEventLoopDelay } from 'node:perf_hooks';
import type { UpdateInfo } from '#contracts/settings';
import { chromiumPlatform } from '../../src/main/platform/chromium/index.ts';
import { openSecrets } from '../../src/main/platform/chromium/secrets.ts';
import type { Installation } from '../../src/main/updates/index.ts';
import { machineThatSleeps } from '../sleep.ts';
import { fetchThrough } from '../stand-ins/network.ts';
import { runWithStandIns } from './index.ts';
import { openFakeMac } from './mac.ts';
import type { FromHost, HostStart, ToHost } from './messages.ts';
import { catchUp, publishTerm, readDates } from './semester.ts';
import { copySemester } from './semester-copy.ts';

const start: HostStart = JSON.parse(process.argv[2] ?? '');
const { userData, networkPort, student, appearance, lockedKeychain, appleCalendar, update } = start;

const machine = machineThatSleeps();
const tell = (message: FromHost) => process.send?.(message);
const open = async (opened: string) => void tell({ opened });

const { calendarProgram, notifier } = openFakeMac((mac) => tell({ mac }));

/** The system asks the student, who refuses after a while. */
const lockedSecrets = openSecrets(async () => {
  await open('keychain');
  await new Promise((resolve) => setTimeout(resolve, 2000));
  throw new Error('The keychain is locked.');
});

const feedWith = (release: UpdateInfo): Installation['feed'] => ({
  check: async () => release,
  download: async () => {},
  stage: async () => 'update-downloaded',
  install: () => open(`Mivex ${release.version}`),
});

const delays = monitorEventLoopDelay({ resolution: 1 });

/** Since the last call. The first one starts the measuring. */
function longestBlock(): number {
  const milliseconds = delays.max / 1e6;
  delays.reset();
  delays.enable();
  return milliseconds;
}

if (student === 'semester') copySemester(userData);
process.on('disconnect', () => process.exit(1));
process.exit(
  await runWithStandIns({
    platform: chromiumPlatform({ tellAddress: (address) => tell({ address }) }),
    userData,
    fetch: fetchThrough(networkPort),
    installation: {
      isConfirmed: true,
      confirm: () => undefined,
      feed: update && feedWith(update),
    },
    calendarProgram: appleCalendar ? calendarProgram : undefined,
    system: () => ({
      notifier,
      openExternal: open,
      openPdf: open,
      revealFile: open,
      ...(lockedKeychain && { secrets: lockedSecrets }),
    }),
    async beforeWindow(host) {
      if (start.termDates) publishTerm(host);
      if (student === 'semester') await catchUp(host);
      if (student === 'semester' && start.datesRead) await readDates(host);
      if (appearance) host.database.setPreference('appearance', appearance);
      process.on('message', (wish: ToHost) => {
        if (wish === 'quit') return host.desktop.quit();
        if (wish === 'end') return host.window.close();
        if (wish === 'measure') return tell({ longestBlockMs: longestBlock() });
        machine[wish]();
        tell({ done: wish });
      });
    },
  }),
);
