import { beforeEach, expect, test } from 'vitest';
import { settleFollowedPage } from './followed-page.ts';
import { lastPagePreference, pageAtReadingLine, readingLinePage } from './index.ts';
import { attachScrollMemory } from './scroll-memory.ts';
import { zoomMath } from './zoom.ts';

beforeEach(() => localStorage.clear());

test.each([
  [0.95, 1, 1],
  [1, 1, 1.1],
  [1.08, -1, 1],
  [1.15, -1, 1],
  [1.25, -1, 1.15],
  [0.5, -1, 0.5],
  [2.95, 1, 3],
] as const)('a zoom button at %d, in direction %d, gives %d', (zoom, direction, expected) => {
  expect(zoomMath.step(zoom, direction)).toBe(expected);
});

test.each([
  { name: 'small pinches are held at 100 %', from: 1, frames: [-2, -2, -2], zoom: 1 },
  { name: 'until together they push far enough', from: 1, frames: [-2, -2, -2, -2], zoom: 1.0301 },
  { name: 'a turn the other way starts the count anew', from: 1, frames: [-2, -2, -2, 1, -2], zoom: 1 },
  { name: 'one firm turn leaves at once', from: 1, frames: [100], zoom: 0.88 },
  { name: 'passing 100 % stops there', from: 1.05, frames: [100], zoom: 1 },
])('wheel zoom: $name', ({ from, frames, zoom }) => {
  expect(frames.reduce(zoomMath.wheel, { zoom: from, push: 0 }).zoom).toBe(zoom);
});

test.each([
  ['12', 9],
  ['4', 4],
  ['0', 1],
  ['soon', 1],
])('a stored last page of "%s" opens nine pages at %d', (stored, page) => {
  localStorage.setItem('mivex:pdf:last-page:lecture', stored);
  expect(lastPagePreference.read('lecture', 9)).toBe(page);
});

test.each([
  [0.3, 0.7, 5],
  [0.2, 0.3, 5],
  [0.2, 0.39, 6],
  [0, 0.1, 6],
])('with %d of the followed page 5 and %d of page 6 in view, the notes follow %d', (shown, best, page) => {
  expect(settleFollowedPage(5, 6, shown, best)).toBe(page);
});

test('the reading line in the notes names the page whose text it is in', () => {
  const anchors = [100, 300, 300, 500].map((top, index) => ({ page: index + 1, top }));
  expect([0, 299, 300, 900].map((line) => pageAtReadingLine(anchors, line))).toEqual([1, 1, 2, 4]);
  expect([3, 4].map((preferred) => pageAtReadingLine(anchors, 350, preferred))).toEqual([3, 2]);
  expect(readingLinePage(anchors, 350, 3, 2)).toBeNull();
  expect(pageAtReadingLine([], 0)).toBeNull();
});

test('a panel that is still growing waits out of sight until it reaches its place', async () => {
  localStorage.setItem('mivex:reading:lecture:scroll:notes', JSON.stringify({ top: 500, left: 0 }));
  const panel = document.body.appendChild(document.createElement('div'));
  panel.style.cssText = 'height: 100px; overflow: auto';
  const text = panel.appendChild(document.createElement('div'));
  text.style.height = '300px';
  Object.assign(panel.dataset, { scrollMemory: 'notes', scrollReady: 'growing' });
  const { detach } = attachScrollMemory(document.body, 'lecture');
  const isAwaited = () => 'scrollAwaited' in panel.dataset;
  expect(isAwaited()).toBe(true);
  text.style.height = '700px';
  await expect.poll(isAwaited).toBe(false);
  expect(panel.scrollTop).toBe(500);
  detach();
  panel.remove();
});

test('a panel is scrolled back once it is ready, at most to its end, and only once, and a new text starts at its top', async () => {
  localStorage.setItem('mivex:reading:lecture:scroll:notes', JSON.stringify({ top: 5000, left: 0 }));
  const panel = document.body.appendChild(document.createElement('div'));
  panel.style.cssText = 'height: 100px; overflow: auto';
  panel.innerHTML = '<div style="height: 1000px"></div>';
  Object.assign(panel.dataset, { scrollMemory: 'notes', scrollReady: 'false' });
  const { detach } = attachScrollMemory(document.body, 'lecture');
  expect(panel.scrollTop).toBe(0);

  panel.dataset.scrollReady = 'true';
  await expect.poll(() => panel.scrollTop).toBe(900);
  panel.scrollTop = 200;
  panel.append(document.createElement('span'));
  await expect
    .poll(() => localStorage.getItem('mivex:reading:lecture:scroll:notes'))
    .toBe('{"top":200,"left":0}');

  panel.dataset.scrollMemory = 'notes of another format';
  await expect.poll(() => panel.scrollTop).toBe(0);
  panel.dataset.scrollMemory = 'notes';
  await expect.poll(() => panel.scrollTop).toBe(200);
  detach();
  panel.remove();
});
