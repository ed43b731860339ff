import type { Stroke, StrokePoint } from '#core/schemas/annotations';
import { distance, type Point } from '../geometry.ts';
import { SHAPE_UNITS } from '../shape.ts';

// A full page has some ten thousand places, and its outlines hold up the first look at it. So the loops make few objects:
// no pairs, and no `entries()`.

const LONGEST_STEP = 1.5;
const MOST_STEPS = 24;
/** The share of the way to the pen's next place that the line follows. The rest counts as tremor. */
const FOLLOWED = 0.62;
/** Places this near to the end are left out: they would only bend it. */
const SETTLED_END = 0.4;
/** An edge has no finer details than this share of the pen's size, nor than this length. */
const FINEST_SHARE = 0.4;
const FINEST_DETAIL = 1.6;
/** The corners of half a circle. */
const ROUNDNESS = 8;
const TURN = { cos: Math.cos(Math.PI / ROUNDNESS), sin: Math.sin(Math.PI / ROUNDNESS) };

/** Where the line passes, and the direction in which it came there, of length 1. */
interface Place extends Point {
  pressure: number;
  dx: number;
  dy: number;
  /** The length of the line so far. */
  way: number;
}

/** The tangent of the curve at `point`, scaled for a stretch of this length. It is near zero in a sharp turn. */
function tangent(before: StrokePoint, point: StrokePoint, after: StrokePoint, length: number) {
  const share = length / (distance(before, point) + distance(point, after));
  return { x: (after.x - before.x) * share, y: (after.y - before.y) * share };
}

/** Fills the gaps that a quick hand leaves with a curve through the recorded points. */
export function followCurve(
  points: StrokePoint[],
  visit: (x: number, y: number, pressure: number) => void,
): void {
  points.forEach((to, index) => {
    const from = points[index - 1] ?? to;
    const length = distance(from, to);
    const steps = Math.min(MOST_STEPS, Math.ceil(length / LONGEST_STEP));
    if (steps > 1) {
      const leaving = tangent(points[index - 2] ?? from, from, to, length);
      const arriving = tangent(from, to, points[index + 1] ?? to, length);
      for (let step = 1; step < steps; step++) {
        const t = step / steps;
        const way = t * t * (3 - 2 * t);
        const leave = t * (1 - t) * (1 - t);
        const arrive = t * t * (1 - t);
        visit(
          from.x + (to.x - from.x) * way + leaving.x * leave - arriving.x * arrive,
          from.y + (to.y - from.y) * way + leaving.y * leave - arriving.y * arrive,
          from.pressure + (to.pressure - from.pressure) * t,
        );
      }
    }
    visit(to.x, to.y, to.pressure);
  });
}

/** The most that the curve leaves the straight way between two points: a tangent is never longer than that way. */
export function curveSwing(points: StrokePoint[]): number {
  let longest = 0;
  let last = points[0];
  for (const point of points) {
    if (last) longest = Math.max(longest, distance(last, point));
    last = point;
  }
  return longest / 4;
}

/** How much of a mark is the pen's first and last touch: all within the pen's own width, nothing from twice that on. */
function shareOfTouch(points: StrokePoint[], end: StrokePoint, size: number): number {
  let farthest = 0;
  for (const point of points) {
    farthest = Math.max(farthest, distance(point, end));
    if (farthest >= 2 * size) return 0;
  }
  return Math.min(1, 2 - farthest / size);
}

/** The line without the hand's tremor. It begins where the pen did, and ends where it was lifted. */
function steadyLine(points: StrokePoint[], size: number): Place[] {
  const line: Place[] = [];
  let last: Place | undefined;
  let hasDirection = false;
  let way = 0;
  const end = points.at(-1);
  const goTo = (x: number, y: number, pressure: number, share: number) => {
    if (!last) {
      last = { x, y, pressure, dx: 1, dy: 0, way: 0 };
      line.push(last);
      return;
    }
    const dx = (x - last.x) * share;
    const dy = (y - last.y) * share;
    const step = Math.sqrt(dx * dx + dy * dy);
    if (step === 0) return;
    way += step;
    // Within the pen's own width, its first touch has no direction yet.
    hasDirection ||= way >= size || share === 1;
    if (!hasDirection) return;
    last = { x: last.x + dx, y: last.y + dy, pressure, dx: dx / step, dy: dy / step, way };
    line.push(last);
  };
  followCurve(points, (x, y, pressure) => goTo(x, y, pressure, FOLLOWED));
  if (end) goTo(end.x, end.y, end.pressure, 1);
  // A pen touches and leaves the page softly, which thins out the ends of a line. A decimal point has nothing else.
  const evened = end ? shareOfTouch(points, end, size) : 0;
  if (evened > 0) {
    const hardest = points.reduce((most, { pressure }) => Math.max(most, pressure), 0);
    for (const place of line) place.pressure += (hardest - place.pressure) * evened;
  }
  const [first, second] = line;
  if (first && second) [first.dx, first.dy] = [second.dx, second.dy];
  return line;
}

/** Adds the corners of the half circle around a place that begins beside it, at (x, y) from there. */
function addHalfCircle(edge: number[], place: Point, x: number, y: number, turn: 1 | -1): void {
  for (let corner = 1; corner < ROUNDNESS; corner++) {
    const turnedX = x * TURN.cos - y * TURN.sin * turn;
    y = x * TURN.sin * turn + y * TURN.cos;
    x = turnedX;
    edge.push(place.x + x, place.y + y);
  }
}

/** Adds a corner, unless it is too near to the last one to matter. */
function addCorner(edge: number[], x: number, y: number, finest: number): void {
  const fromX = x - (edge[edge.length - 2] ?? Number.POSITIVE_INFINITY);
  const fromY = y - (edge[edge.length - 1] ?? 0);
  if (fromX * fromX + fromY * fromY > finest * finest) edge.push(x, y);
}

/** The corners around a line, each as its x and y: along its left, around the end, and back. */
function cornersAround(
  line: Place[],
  start: Place,
  end: Place,
  reachAt: (place: Place) => number,
  finest: number,
) {
  const left: number[] = [];
  const right: number[] = [];
  let before = start;
  let wasSharp = false;
  line.forEach((place, index) => {
    if (place !== end && end.way - place.way < SETTLED_END) return;
    const reach = reachAt(place);
    const after = line[index + 1] ?? place;
    const ahead = place.dx * after.dx + place.dy * after.dy;
    const isSharp = ahead < 0;
    if (isSharp || (!wasSharp && place.dx * before.dx + place.dy * before.dy < 0)) {
      addHalfCircle(left, place, before.dy * reach, -before.dx * reach, 1);
      addHalfCircle(right, place, -before.dy * reach, before.dx * reach, -1);
    } else {
      const sideX = (after.dy + (place.dy - after.dy) * ahead) * reach;
      const sideY = -(after.dx + (place.dx - after.dx) * ahead) * reach;
      addCorner(left, place.x + sideX, place.y + sideY, finest);
      addCorner(right, place.x - sideX, place.y - sideY, finest);
      before = place;
    }
    wasSharp = isSharp;
  });
  addHalfCircle(left, end, end.dy * reachAt(end), -end.dx * reachAt(end), 1);
  for (let index = right.length - 2; index >= 0; index -= 2)
    left.push(right[index] ?? 0, right[index + 1] ?? 0);
  addHalfCircle(left, start, -start.dy * reachAt(start), start.dx * reachAt(start), 1);
  return left;
}

/** A smooth loop that passes midway between the corners. `t` works out each corner from the one before. */
function loopAround(corners: number[]): string {
  const { length } = corners;
  // In halves of a shape's unit, the sum of two corners is the place midway between them.
  const half = (index: number) => Math.round((corners[index % length] ?? 0) * (SHAPE_UNITS / 2));
  const startX = half(0) + half(length - 2);
  const startY = half(1) + half(length - 1);
  const steps = corners.map((_, index) => half(index + 2) - half(index + length - 2));
  const firstCorner = `${half(0) - half(length - 2)} ${half(1) - half(length - 1)}`;
  return `M${startX} ${startY}q${firstCorner} ${steps.slice(0, 2).join(' ')}t${steps.slice(2).join(' ')}Z`;
}

/** The closed outline of a stroke as a shape's path. At half pressure it is exactly `size` wide. */
export function strokeOutline(points: StrokePoint[], size: number, kind: Stroke['kind']): string {
  const line = steadyLine(points, size);
  const [start, end] = [line[0], line.at(-1)];
  if (!start || !end) return '';
  const reachAt = ({ pressure }: Place) => size * (kind === 'ink' ? 0.2 + 0.6 * pressure : 0.5);
  const finest = Math.min(FINEST_SHARE * size, FINEST_DETAIL);
  return loopAround(cornersAround(line, start, end, reachAt, finest));
}
