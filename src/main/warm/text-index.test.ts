import { expect, onTestFinished, test, vi } from 'vitest';
import { latch } from '../../../test/latch.ts';
import { warmTextIndex } from './text-index.ts';

test('a burst of changes starts one warm-up, and those during it one more', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const first = latch();
  const warm = vi.fn(() => first.opened);
  let quit = () => {};
  const schedule = warmTextIndex({
    textIndex: { warm },
    work: { track: (run) => run() },
    isPaused: () => false,
    onQuit(stop) {
      quit = stop;
    },
  });
  for (const pause of [1000, 1000, 2000, 2000, 2000]) {
    schedule();
    await vi.advanceTimersByTimeAsync(pause);
  }
  expect(warm).toHaveBeenCalledTimes(1);
  first.open();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(warm).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(warm).toHaveBeenCalledTimes(3);
  quit();
  schedule();
  await vi.advanceTimersByTimeAsync(120_000);
  expect(warm).toHaveBeenCalledTimes(3);
});
