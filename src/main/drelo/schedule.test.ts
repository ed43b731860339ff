import { expect, onTestFinished, test, vi } from 'vitest';
import { sparingly } from './schedule.ts';

test('the page hears of a flood of changes at most twice a second, and always of the last', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const notices: number[] = [];
  const changed = sparingly(() => notices.push(Date.now()));
  while (Date.now() < 1300) {
    changed();
    vi.advanceTimersByTime(10);
  }
  vi.runAllTimers();
  expect(notices).toEqual([0, 600, 1200, 1800]);
});
