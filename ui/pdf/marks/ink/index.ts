import type { Stroke } from '#core/schemas/annotations';
import { boundsOf, type Point } from '../geometry.ts';
import type { EditableKind } from '../kind.ts';
import { fillShape, type Shape } from '../shape.ts';
import { strokeOutline } from './outline.ts';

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

/** Only the recorded points count, not the line between them. */
export function strokeIsNear({ points, size }: Stroke, { x, y }: Point, reach: number): boolean {
  const limit = (reach + size / 2) ** 2;
  return points.some((point) => (point.x - x) ** 2 + (point.y - y) ** 2 <= limit);
}

export const shiftStroke = (stroke: Stroke, by: Point): Stroke => ({
  ...stroke,
  points: stroke.points.map((point) => ({ ...point, x: point.x + by.x, y: point.y + by.y })),
});

export const ink: EditableKind<Stroke> = {
  // Full pressure widens the line, and its curve may swing out between two points.
  bounds: ({ points, size }) => boundsOf(points, size + 16),
  draw: (paper, stroke) => fillShape(paper, strokeShape(stroke)),
  style: ({ color, size }) => ({ color, size }),
  restyle: (stroke, style) => ({ ...stroke, ...style }),
};
