import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DesktopUpdates, type UpdateFeed, UpdateRestart, UpdateWork } from './index.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const settled = () => vi.advanceTimersByTimeAsync(0);

const openFeed = () => ({
  check: vi.fn<UpdateFeed['check']>(async () => ({ version: '2.0.0', notes: ` ${'new '.repeat(2000)}` })),
  download: vi.fn<UpdateFeed['download']>(async () => {}),
  stage: vi.fn<UpdateFeed['stage']>(async () => 'update-downloaded'),
  install: vi.fn(),
});

async function downloaded() {
  const feed = openFeed();
  const updates = new DesktopUpdates(feed);
  await updates.check();
  await updates.download();
  const window = {
    isOpen: true,
    closing: false,
    leaveSites: vi.fn(async () => true),
    saveOnClose: vi.fn(async () => true),
    close: vi.fn(),
  };
  const work = new UpdateWork();
  const passes = new UpdateWork();
  const sync = {
    get syncing() {
      return passes.busy;
    },
    passEnded: () => passes.drain(),
  };
  return { feed, window, work, passes, restart: new UpdateRestart({ window, updates, work, sync }) };
}

test('an update is offered once per run, and downloaded once unless that fails', async () => {
  using log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const feed = openFeed();
  const updates = new DesktopUpdates(feed);
  await expect(updates.download()).rejects.toThrow('No update is available.');
  expect(await updates.check()).toEqual({ version: '2.0.0', notes: 'new '.repeat(1000) });
  expect(await updates.check()).toBeNull();

  feed.download.mockRejectedValueOnce(new Error('The connection is gone.'));
  await expect(updates.download()).rejects.toThrow('The connection is gone.');
  await expect(updates.stage()).rejects.toThrow('Download the update first.');
  await Promise.all([updates.download(), updates.download()]);
  expect(feed.download).toHaveBeenCalledTimes(2);
  expect(log).toHaveBeenCalledOnce();
});

test('a feed that cannot be reached offers nothing', async () => {
  using log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const feed = openFeed();
  feed.check.mockRejectedValue(new Error('Offline'));
  expect(await new DesktopUpdates(feed).check()).toBeNull();
  expect(log).toHaveBeenCalledOnce();
});

test('a restart waits for running work, has the page save, and waits for what began meanwhile', async () => {
  const { feed, window, work, passes, restart } = await downloaded();
  const finishNotes = work.begin();
  let finishPass = () => {};
  window.saveOnClose.mockImplementation(async () => {
    finishPass = passes.begin();
    return true;
  });
  const restarts = restart.restartForUpdate();
  expect(await restart.restartForUpdate()).toBe(false);
  await settled();
  expect(window.saveOnClose).not.toHaveBeenCalled();

  finishNotes();
  await settled();
  const finishSave = work.begin();
  finishPass();
  await settled();
  expect(restart.installing).toBe(false);

  finishSave();
  expect(await restarts).toBe(true);
  expect(restart.installing).toBe(true);
  expect(feed.install).toHaveBeenCalledBefore(window.close);
});

type Parts = Awaited<ReturnType<typeof downloaded>>;
const notInstalled = 'Error: The update could not be installed.';

test.each<[string, (parts: Parts) => unknown, string]>([
  [
    'text on the course site that the student stays with',
    ({ window }) => window.leaveSites.mockResolvedValueOnce(false),
    'Error: You are still writing something on your course site. Finish it there, then try again or choose Later.',
  ],
  ['edits that were not saved', ({ window }) => window.saveOnClose.mockResolvedValueOnce(false), 'false'],
  [
    'a failing installer',
    ({ feed }) => feed.stage.mockRejectedValueOnce(new Error('Unsigned')),
    'Error: Unsigned',
  ],
  [
    'an installer that finds nothing',
    ({ feed }) => feed.stage.mockResolvedValueOnce('update-not-available'),
    notInstalled,
  ],
  ['a silent installer', ({ feed }) => feed.stage.mockReturnValueOnce(new Promise(() => {})), notInstalled],
])('after %s the app works on, and the student can try again', async (_, spoil, outcome) => {
  const parts = await downloaded();
  const { restart, window } = parts;
  spoil(parts);
  const first = restart.restartForUpdate().then(String, String);
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(await first).toBe(outcome);
  expect([restart.requested, restart.installing]).toEqual([false, false]);
  expect(window.close).not.toHaveBeenCalled();
  expect(await restart.restartForUpdate()).toBe(true);
});
