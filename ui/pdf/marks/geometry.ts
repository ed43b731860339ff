// All measures are page units: PDF points from the top left of the page as it is shown.
import { clamp } from '#shared/clamp';

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export type Rect = Point & Size;

export { clamp };

/** Not by `Math.hypot`, which is far slower: each stroke asks for hundreds. */
export const distance = (from: Point, to: Point) => Math.sqrt((to.x - from.x) ** 2 + (to.y - from.y) ** 2);

export type Line = [from: Point, to: Point];

function distanceToLine(point: Point, [from, to]: Line): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const share = ((point.x - from.x) * dx + (point.y - from.y) * dy) / (dx * dx + dy * dy || 1);
  const along = clamp(share, 0, 1);
  return distance(point, { x: from.x + dx * along, y: from.y + dy * along });
}

/** Positive on one side of the line, negative on the other. */
const sideOf = ([from, to]: Line, { x, y }: Point) =>
  (to.x - from.x) * (y - from.y) - (to.y - from.y) * (x - from.x);
const parts = (line: Line, [from, to]: Line) => sideOf(line, from) * sideOf(line, to) < 0;

export function distanceBetween(one: Line, other: Line): number {
  if (parts(one, other) && parts(other, one)) return 0;
  return Math.min(
    ...one.map((end) => distanceToLine(end, other)),
    ...other.map((end) => distanceToLine(end, one)),
  );
}

export const cornersOf = ({ x, y, width, height }: Rect): Point[] => [
  { x, y },
  { x: x + width, y: y + height },
];

/** The smallest rectangle around the points, widened by `margin` on every side. */
export function boundsOf(points: Point[], margin = 0): Rect {
  let { x: left, y: top } = points[0] ?? { x: 0, y: 0 };
  let [right, bottom] = [left, top];
  for (const { x, y } of points) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return {
    x: left - margin,
    y: top - margin,
    width: right - left + 2 * margin,
    height: bottom - top + 2 * margin,
  };
}
