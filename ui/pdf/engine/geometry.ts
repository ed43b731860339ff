// Page units are PDF points on the page as it is shown: rotation applied, origin at the top left.

export interface PageSize {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

export interface ViewportRect {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

export interface PageViewport extends PageSize {
  /** From PDF user space to page units. */
  transform: Matrix;
}

/** In PDF user space, where y grows upwards. */
export type PdfBox = readonly [left: number, right: number, bottom: number, top: number];

const MAX_BITMAP_SIDE = 4096;
const MAX_BITMAP_PIXELS = 16_000_000;

export function pageViewport([left, right, bottom, top]: PdfBox, quarterTurns: number): PageViewport {
  const upright = { width: right - left, height: top - bottom };
  const sideways = { width: upright.height, height: upright.width };
  switch (quarterTurns) {
    case 1:
      return { ...sideways, transform: [0, 1, 1, 0, -bottom, -left] };
    case 2:
      return { ...upright, transform: [-1, 0, 0, 1, right, -bottom] };
    case 3:
      return { ...sideways, transform: [0, -1, -1, 0, top, right] };
    default:
      return { ...upright, transform: [1, 0, 0, -1, -left, top] };
  }
}

export function toViewportPoint(
  { transform: [a, b, c, d, e, f] }: PageViewport,
  x: number,
  y: number,
): Point {
  return { x: a * x + c * y + e, y: b * x + d * y + f };
}

export function toPdfPoint({ transform: [a, b, c, d, e, f] }: PageViewport, x: number, y: number): Point {
  const determinant = a * d - b * c;
  return { x: (d * (x - e) - c * (y - f)) / determinant, y: (a * (y - f) - b * (x - e)) / determinant };
}

export function hasArea([left, right, bottom, top]: PdfBox): boolean {
  return right > left && top > bottom && Number.isFinite(right - left + top - bottom);
}

/** What is seen of the box on the page, or null when nothing is. */
export function charBoxToViewport(box: PdfBox, viewport: PageViewport): ViewportRect | null {
  if (!hasArea(box)) return null;
  // Pages turn by quarters only, so two opposite corners stay opposite.
  const from = toViewportPoint(viewport, box[0], box[2]);
  const to = toViewportPoint(viewport, box[1], box[3]);
  const left = Math.max(0, Math.min(from.x, to.x));
  const right = Math.min(viewport.width, Math.max(from.x, to.x));
  const top = Math.max(0, Math.min(from.y, to.y));
  const bottom = Math.min(viewport.height, Math.max(from.y, to.y));
  return right > left && bottom > top ? { left, right, top, bottom } : null;
}

export function isBitmapSize({ width, height }: PageSize): boolean {
  const [shorter, longer] = [Math.min(width, height), Math.max(width, height)];
  return shorter >= 1 && longer <= MAX_BITMAP_SIDE && width * height <= MAX_BITMAP_PIXELS;
}

/** The size in whole pixels, made smaller in proportion where the engine would refuse it. */
export function fitBitmap(wanted: PageSize): PageSize {
  const width = Math.max(1, Math.round(wanted.width));
  const height = Math.max(1, Math.round(wanted.height));
  const share = Math.min(
    1,
    MAX_BITMAP_SIDE / Math.max(width, height),
    Math.sqrt(MAX_BITMAP_PIXELS / (width * height)),
  );
  return { width: Math.max(1, Math.floor(width * share)), height: Math.max(1, Math.floor(height * share)) };
}
