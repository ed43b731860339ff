import { expect, test } from 'vitest';
import { splitPaneMath } from './split.ts';

test.each([
  ['too near the left, the PDF gets its least width', 240, 1200, 430],
  ['far left, the PDF closes', 215, 1200, 0],
  ['too near the right, the panel gets its least width', 1000, 1200, 834],
  ['far right, the panel closes', 1020, 1200, 1200],
  ['anywhere between, it stays', 700, 1200, 700],
  ['without room for both, it stays for a wider window', 300, 780, 300],
  ['in a small workspace, only the outer quarter closes', 205, 800, 430],
])('the divider is let go: %s', (_, x, width, rests) => {
  expect((splitPaneMath.finalSplit((x / width) * 100, width) / 100) * width).toBeCloseTo(rests);
});

test.each([
  [23, false, true],
  [25, false, false],
  [-39, true, true],
  [-41, true, false],
])('%i px from the middle, snapped before: %s, snapped now: %s', (offset, before, snapped) => {
  const split = 50 + offset / 12;
  expect(splitPaneMath.dragPosition(split, 1200, before)).toEqual({ split: snapped ? 50 : split, snapped });
});
