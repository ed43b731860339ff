import { expect, test } from 'vitest';
import { placeCard } from './placement.ts';

const wholePage = [48, 1000, 800, 200] as const;

test.each([
  ['below a button, within the window', {}, [80, 990, 112, 900], [136, 644]],
  ['above the dock', {}, [740, 600, 784, 300], [516, 300]],
  ['right of a pane', { flushSpotlight: true }, [48, 500, 800, 0], [56, 524]],
  ['left of a pane', {}, [48, 1000, 800, 500], [40, 136]],
  ['at the bottom right of a whole page', {}, wholePage, [584, 644]],
  ['below the header of a lone pane', { inside: 'below-header' }, wholePage, [100, 200]],
] as const)('the card lies %s', (_, stop, [top, right, bottom, left], place) => {
  const card = placeCard(stop, { top, right, bottom, left }, { width: 1000, height: 800 }, 200);
  expect([card.top, card.left]).toEqual(place);
});
