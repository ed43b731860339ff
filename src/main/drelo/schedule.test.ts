import { expect, onTestFinished, test, vi } from 'vitest';
import type { Desktop } from '../platform/port.ts';
import { scheduleSync, throttle } from './schedule.ts';

const MINUTE = 60_000;

test('courses are checked at the start, on the clock and after sleep, but not while paused or after the end', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const sync = { start: vi.fn(), checkAnnouncements: vi.fn() };
  const desktop = { onWakeUp: vi.fn<Desktop['onWakeUp']>(), onQuit: vi.fn<Desktop['onQuit']>() };
  const wakeUp = () => desktop.onWakeUp.mock.lastCall?.[0]();
  const counts = () => [sync.start.mock.calls.length, sync.checkAnnouncements.mock.calls.length];
  let isPaused = false;

  scheduleSync(sync, desktop, () => isPaused);
  expect(counts()).toEqual([1, 0]);
  vi.advanceTimersByTime(15 * MINUTE);
  wakeUp();
  expect(counts()).toEqual([3, 7]);

  isPaused = true;
  vi.advanceTimersByTime(15 * MINUTE);
  wakeUp();
  isPaused = false;
  desktop.onQuit.mock.lastCall?.[0]();
  vi.advanceTimersByTime(15 * MINUTE);
  expect(counts()).toEqual([3, 7]);
});

test('the page hears of a flood of changes at most twice a second, and always of the last', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const notices: number[] = [];
  const changed = throttle(() => notices.push(Date.now()));
  while (Date.now() < 1300) {
    changed();
    vi.advanceTimersByTime(10);
  }
  vi.runAllTimers();
  expect(notices).toEqual([0, 600, 1200, 1800]);
});
