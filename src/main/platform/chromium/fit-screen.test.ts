import { expect, test } from 'vitest';
import { smallerSize } from './fit-screen.ts';

const size = (text: string) => {
  const [width, height] = text.split('×').map(Number) as [number, number];
  return { width, height };
};

test.each([
  ['1440×940', ['1366×768'], '1093×614'],
  ['1440×940', ['1440×960'], '1152×768'], // its end would lie under the panel
  ['1440×940', ['1680×1050'], undefined],
  ['1440×940', ['1366×768', '1920×1080'], undefined], // it may appear on either
  ['1440×940', ['1366×768', '1440×900'], '1093×614'],
  ['1000×700', ['800×1280'], '640×700'],
  ['1000×600', ['1366×768'], undefined], // the student has made it smaller meanwhile
])('a window of %s on screens of %j goes back to %s', (window, screens, smaller) => {
  expect(smallerSize(size(window), screens.map(size))).toEqual(smaller && size(smaller));
});
