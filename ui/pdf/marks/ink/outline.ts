import { getStroke } from 'perfect-freehand';
import type { Stroke, StrokePoint } from '#core/schemas/annotations';
import { distance } from '../geometry.ts';
import { SHAPE_UNITS } from '../shape.ts';

/** The outliner drops details below three of its units, and small handwriting is made of those. */
const MAGNIFICATION = 8;
const LONGEST_STEP = 1.5;
const MOST_STEPS = 24;

/** The direction at `point`, as long as the stretch that it steers; it vanishes in a sharp turn. */
function tangent(before: StrokePoint, point: StrokePoint, after: StrokePoint, length: number) {
  const share = length / (distance(before, point) + distance(point, after));
  return { x: (after.x - before.x) * share, y: (after.y - before.y) * share };
}

/** Fills the gaps that a quick hand leaves with a curve through the recorded points, magnified for the outliner. */
function curveThrough(points: StrokePoint[]): number[][] {
  const curve: number[][] = [];
  const add = (x: number, y: number, pressure: number) =>
    curve.push([x * MAGNIFICATION, y * MAGNIFICATION, pressure]);
  for (const [index, to] of points.entries()) {
    const from = points[index - 1];
    if (!from) {
      add(to.x, to.y, to.pressure);
      continue;
    }
    const length = distance(from, to);
    const leaving = tangent(points[index - 2] ?? from, from, to, length);
    const arriving = tangent(from, to, points[index + 1] ?? to, length);
    const steps = Math.min(MOST_STEPS, Math.ceil(length / LONGEST_STEP));
    for (let step = 1; step <= steps; step++) {
      const t = step / steps;
      const way = t * t * (3 - 2 * t);
      const [leave, arrive] = [t * (1 - t) * (1 - t), t * t * (1 - t)];
      add(
        from.x + (to.x - from.x) * way + leaving.x * leave - arriving.x * arrive,
        from.y + (to.y - from.y) * way + leaving.y * leave - arriving.y * arrive,
        from.pressure + (to.pressure - from.pressure) * t,
      );
    }
  }
  return curve;
}

/** A smooth loop that passes midway between the corners. `T` works out each corner from the one before. */
function loopAround(outline: [number, number][]): string {
  // In halves of a shape's unit, the sum of two corners is the place midway between them.
  const half = (value: number) => Math.round((value / MAGNIFICATION) * (SHAPE_UNITS / 2));
  const [first, ...others] = outline.map(([x, y]) => ({ x: half(x), y: half(y) }));
  if (!first) return '';
  const middles: number[] = [];
  let corner = first;
  for (const next of [...others, first]) {
    middles.push(corner.x + next.x, corner.y + next.y);
    corner = next;
  }
  const [start, end, rest] = [middles.slice(0, 2), middles.slice(-2), middles.slice(2)];
  return `M${end.join(' ')}Q${2 * first.x} ${2 * first.y} ${start.join(' ')}T${rest.join(' ')}Z`;
}

/** The closed outline of a stroke as a shape's path. At half pressure it is exactly `size` wide. */
export function strokeOutline(points: StrokePoint[], size: number, kind: Stroke['kind']): string {
  const outline = getStroke(curveThrough(points), {
    size: size * MAGNIFICATION,
    thinning: kind === 'ink' ? 0.6 : 0,
    smoothing: Math.min(0.4, 1.6 / size),
    streamline: 0.45,
    simulatePressure: false,
    last: true,
  });
  return loopAround(outline);
}
