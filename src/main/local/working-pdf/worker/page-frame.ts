// Where a page's marks lie in the PDF's own space, which stays the same when a program turns or crops the page.
import { type Matrix, movedPoint, type PageMove } from '#shared/moved-marks';
import type { Page, PdfFile } from '../format/pdf-file.ts';
import { asNumber, type Value } from '../format/values.ts';

/** The part of a page that is shown. */
export interface PageFrame {
  width: number;
  height: number;
  /** From the PDF's own space to page units. */
  matrix: Matrix;
}

type Box = [left: number, bottom: number, right: number, top: number];

const LETTER: Box = [0, 0, 612, 792];
const MOST_LEVELS = 50;

/** A page has from the lists above it what it doesn't say itself. */
export function inherited(file: PdfFile, { dict }: Page, key: string): Value {
  let node: Value = dict;
  for (let level = 0; node instanceof Map && level < MOST_LEVELS; level++) {
    const value = file.shared(node.get(key));
    if (value !== null) return value;
    node = file.get(node, 'Parent');
  }
  return null;
}

function boxOf(file: PdfFile, page: Page, key: string): Box | undefined {
  const sides = inherited(file, page, key);
  if (!Array.isArray(sides)) return undefined;
  const [x = 0, y = 0, otherX = 0, otherY = 0] = sides.map((side) => asNumber(file.resolve(side)));
  return [Math.min(x, otherX), Math.min(y, otherY), Math.max(x, otherX), Math.max(y, otherY)];
}

function readFrame(file: PdfFile, page: Page): PageFrame {
  const media = boxOf(file, page, 'MediaBox') ?? LETTER;
  const crop = boxOf(file, page, 'CropBox') ?? media;
  const seen: Box = [
    Math.max(media[0], crop[0]),
    Math.max(media[1], crop[1]),
    Math.min(media[2], crop[2]),
    Math.min(media[3], crop[3]),
  ];
  const [left, bottom, right, top] = seen[2] > seen[0] && seen[3] > seen[1] ? seen : media;
  let frame: PageFrame = { width: right - left, height: top - bottom, matrix: [1, 0, 0, -1, -left, top] };
  const quarters = Math.trunc(asNumber(inherited(file, page, 'Rotate') ?? 0) / 90);
  for (let turns = ((quarters % 4) + 4) % 4; turns > 0; turns--) {
    const { width, height, matrix } = frame;
    const [a, b, c, d, e, f] = matrix;
    frame = { width: height, height: width, matrix: [-b, a, -d, c, height - f, e] };
  }
  return frame;
}

/** By index. Of a page with damaged measures, nothing is known. */
export const framesOf = (file: PdfFile): (PageFrame | undefined)[] =>
  file.pages().map((page) => {
    try {
      return readFrame(file, page);
    } catch {
      return undefined;
    }
  });

/** Returns nothing if the page is shown as before. */
export function moveBetween(before: PageFrame, now: PageFrame): PageMove | undefined {
  const [a, b, c, d, e, f] = before.matrix;
  const determinant = a * d - b * c;
  const moved = (x: number, y: number) =>
    movedPoint(now.matrix, {
      x: (d * (x - e) - c * (y - f)) / determinant,
      y: (a * (y - f) - b * (x - e)) / determinant,
    });
  const [origin, right, down] = [moved(0, 0), moved(1, 0), moved(0, 1)];
  // Pages turn by quarters, so these are whole numbers.
  const turn = (to: number, from: number) => Math.round(to - from);
  const matrix: Matrix = [
    turn(right.x, origin.x),
    turn(right.y, origin.y),
    turn(down.x, origin.x),
    turn(down.y, origin.y),
    origin.x,
    origin.y,
  ];
  const isSame = [1, 0, 0, 1, 0, 0].every((value, index) => Math.abs(value - (matrix[index] ?? 0)) < 0.01);
  return isSame ? undefined : { matrix, width: now.width, height: now.height };
}
