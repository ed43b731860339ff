import { expect, onTestFinished, test, vi } from 'vitest';
import { sparingly } from './schedule.ts';

test('the page hears of a flood of changes twice a second, and always of the last', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const notices: number[] = [];
  const changed = sparingly(() => notices.push(Date.now()));
  while (Date.now() < 1200) {
    changed();
    vi.advanceTimersByTime(10);
  }
  vi.runAllTimers();
  expect(notices).toEqual([0, 500, 1000, 1500]);
});
