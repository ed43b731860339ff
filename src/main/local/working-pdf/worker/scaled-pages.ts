// A program that fits pages to another size, as for printing, changes the PDF's own space. Our stamps tell how: it has
// done the same to them.
import { stampDensity } from '#contracts/pdf';
import { type Matrix, movedPoint, type PageMove } from '#shared/moved-marks';
import type { PageFrame } from './page-frame.ts';

/** A stamp as the last save of its page has left it: where it lay on the page, and where it lies now. */
export interface FoundStamp {
  page: number;
  pageNow: number;
  pixels: number[];
  sides: number[];
  sidesNow: number[];
}

/** One page in two versions. */
interface FramePair {
  page: number;
  frame: PageFrame;
  frameNow: PageFrame;
}

/** In points. Programs round the sides of a stamp. */
const ROUNDED = 1.5;
const isNear = (one: number, other: number) => Math.abs(one - other) < ROUNDED;

function shownAt({ matrix }: PageFrame, [x = 0, y = 0, otherX = 0, otherY = 0]: number[]) {
  const [one, other] = [movedPoint(matrix, { x, y }), movedPoint(matrix, { x: otherX, y: otherY })];
  return {
    x: Math.min(one.x, other.x),
    y: Math.min(one.y, other.y),
    width: Math.abs(one.x - other.x),
    height: Math.abs(one.y - other.y),
  };
}

/** Returns nothing unless the stamp is shown upright, in another place than on a page that was only turned or cropped. */
function moveOf(
  { pixels, sides, sidesNow }: FoundStamp,
  { frame, frameNow }: FramePair,
): PageMove | undefined {
  const [unscaled, now] = [shownAt(frameNow, sides), shownAt(frameNow, sidesNow)];
  const isUnscaled =
    isNear(now.x, unscaled.x) &&
    isNear(now.y, unscaled.y) &&
    isNear(now.width, unscaled.width) &&
    isNear(now.height, unscaled.height);
  const [width = 0, height = 0] = pixels.map((count) => count / stampDensity(frame));
  const scale = Math.max(now.width, now.height) / Math.max(width, height);
  const isUpright = isNear(now.width, scale * width) && isNear(now.height, scale * height);
  if (isUnscaled || !isUpright || !scale) return undefined;
  const before = shownAt(frame, sides);
  const matrix: Matrix = [scale, 0, 0, scale, now.x - scale * before.x, now.y - scale * before.y];
  return { matrix, width: frameNow.width, height: frameNow.height };
}

/** How the pages with another size than before were scaled: all of one size alike. */
export function scalesOf(pairs: FramePair[], stamps: FoundStamp[]) {
  const sizesOf = ({ frame, frameNow }: FramePair) =>
    [frame.width, frame.height, frameNow.width, frameNow.height].join(' ');
  const scales = new Map<string, PageMove>();
  // The largest stamp tells it best.
  const largestLast = [...stamps].sort((one, other) => Math.max(...one.pixels) - Math.max(...other.pixels));
  for (const stamp of largestLast) {
    const pair = pairs.find(({ page }) => page === stamp.page);
    const hasOldSize =
      pair?.frame.width === pair?.frameNow.width && pair?.frame.height === pair?.frameNow.height;
    const move = pair && !hasOldSize && moveOf(stamp, pair);
    if (move) scales.set(sizesOf(pair), move);
  }
  return (pair: FramePair) => scales.get(sizesOf(pair));
}
