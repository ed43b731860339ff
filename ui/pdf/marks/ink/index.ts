import type { Stroke } from '#core/schemas/annotations';
import { boundsOf, distanceBetween, type Line, type Point } from '../geometry.ts';
import type { EditableKind } from '../kind.ts';
import { fillShape, type Shape } from '../shape.ts';
import { curveSwing, followCurve, strokeOutline } from './outline.ts';

const MARKER_OPACITY = 0.4;

/** Strokes are never changed in place, so each is outlined once. */
const shapes = new WeakMap<Stroke, Shape>();

export const hasShape = (stroke: Stroke) => shapes.has(stroke);

/** Returns the shape of a stroke whose outline was worked out elsewhere. */
export function keepOutline(stroke: Stroke, path: string): Shape {
  const { color, kind } = stroke;
  const shape = { path, color, opacity: kind === 'ink' ? 1 : MARKER_OPACITY };
  shapes.set(stroke, shape);
  return shape;
}

export function strokeShape(stroke: Stroke): Shape {
  const { points, size, kind } = stroke;
  return shapes.get(stroke) ?? keepOutline(stroke, strokeOutline(points, size, kind));
}

/** Whether the line that is drawn comes this near to the other one. */
export function strokeIsNear({ points, size }: Stroke, line: Line, reach: number): boolean {
  const limit = reach + size / 2;
  const [stroke, other] = [boundsOf(points, limit + curveSwing(points)), boundsOf(line)];
  const isApart = (start: 'x' | 'y', length: 'width' | 'height') =>
    stroke[start] > other[start] + other[length] || other[start] > stroke[start] + stroke[length];
  if (isApart('x', 'width') || isApart('y', 'height')) return false;
  let isNear = false;
  let last: Point | undefined;
  followCurve(points, (x, y) => {
    const place = { x, y };
    isNear ||= distanceBetween([last ?? place, place], line) <= limit;
    last = place;
  });
  return isNear;
}

export const shiftStroke = (stroke: Stroke, by: Point): Stroke => ({
  ...stroke,
  points: stroke.points.map((point) => ({ ...point, x: point.x + by.x, y: point.y + by.y })),
});

export const ink: EditableKind<Stroke> = {
  // Full pressure widens the line.
  bounds: ({ points, size }) => boundsOf(points, size + curveSwing(points)),
  draw: (paper, stroke) => fillShape(paper, strokeShape(stroke)),
  style: ({ color, size }) => ({ color, size }),
  restyle: (stroke, style) => ({ ...stroke, ...style }),
};
