import { getStroke } from 'perfect-freehand';
import type { Stroke, StrokePoint } from '#core/schemas/annotations';
import { distance, type Point } from '../geometry.ts';

/** The outliner drops details below three of its units, and small handwriting is made of those. */
const MAGNIFICATION = 8;
const LONGEST_STEP = 1.5;
const MOST_STEPS = 24;

/** The direction at `point`, as long as the stretch that it steers; it vanishes in a sharp turn. */
function tangent(before: StrokePoint, point: StrokePoint, after: StrokePoint, length: number) {
  const share = length / (distance(before, point) + distance(point, after));
  return { x: (after.x - before.x) * share, y: (after.y - before.y) * share };
}

/** Fills the gaps that a quick hand leaves with a curve through the recorded points. */
function curveThrough(points: StrokePoint[]): StrokePoint[] {
  return points.flatMap((to, index) => {
    const from = points[index - 1];
    if (!from) return [to];
    const length = distance(from, to);
    const leaving = tangent(points[index - 2] ?? from, from, to, length);
    const arriving = tangent(from, to, points[index + 1] ?? to, length);
    const steps = Math.min(MOST_STEPS, Math.ceil(length / LONGEST_STEP));
    return Array.from({ length: steps }, (_, step) => {
      const t = (step + 1) / steps;
      const along = (axis: 'x' | 'y') =>
        from[axis] +
        (to[axis] - from[axis]) * t * t * (3 - 2 * t) +
        (leaving[axis] * (1 - t) - arriving[axis] * t) * t * (1 - t);
      return { x: along('x'), y: along('y'), pressure: from.pressure + (to.pressure - from.pressure) * t };
    });
  });
}

/**
 * A smooth loop that passes midway between the corners. `T` works out each corner from the one before,
 * which halves the text; in whole fiftieths no rounding adds up on the way.
 */
function loopAround(outline: [number, number][]): string {
  const fiftieths = (value: number) => Math.round((value / MAGNIFICATION) * 50);
  const corners = outline.map(([x, y]) => ({ x: fiftieths(x), y: fiftieths(y) }));
  const [first] = corners;
  if (!first) return '';
  const between = (one: Point, other: Point) => `${(one.x + other.x) / 100} ${(one.y + other.y) / 100}`;
  const middles = corners.map((corner, index) => between(corner, corners[index + 1] ?? first));
  return `M${middles.at(-1)}Q${between(first, first)} ${middles.join('T')}Z`;
}

/** The closed outline of a stroke as path data. At half pressure it is exactly `size` wide. */
export function strokeOutline(points: StrokePoint[], size: number, kind: Stroke['kind']): string {
  const magnified = curveThrough(points).map(({ x, y, pressure }) => [
    x * MAGNIFICATION,
    y * MAGNIFICATION,
    pressure,
  ]);
  const outline = getStroke(magnified, {
    size: size * MAGNIFICATION,
    thinning: kind === 'ink' ? 0.6 : 0,
    smoothing: Math.min(0.4, 1.6 / size),
    streamline: 0.45,
    simulatePressure: false,
    last: true,
  });
  return loopAround(outline);
}
