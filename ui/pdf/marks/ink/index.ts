import type { Stroke } from '#core/schemas/annotations';
import { boundsOf, type Point } from '../geometry.ts';
import type { EditableKind } from '../kind.ts';
import { fillShape, type Shape } from '../shape.ts';
import { strokeOutline } from './outline.ts';

const MARKER_OPACITY = 0.4;

/** Strokes are never changed in place, so each is outlined once. */
const shapes = new WeakMap<Stroke, Shape>();

export const hasShape = (stroke: Stroke) => shapes.has(stroke);

export function strokeShape(stroke: Stroke): Shape {
  const { points, size, kind, color } = stroke;
  const shape = shapes.get(stroke) ?? {
    path: strokeOutline(points, size, kind),
    color,
    opacity: kind === 'ink' ? 1 : MARKER_OPACITY,
  };
  shapes.set(stroke, shape);
  return shape;
}

const OUTLINING_SLICE_MS = 6;

/** Outlines them ahead, between other work, until `signal` aborts: a full page takes longer than a frame. */
export async function outlineAhead(
  strokes: Stroke[],
  nextTurn: () => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  let sliceEnd = 0;
  for (const stroke of strokes) {
    if (performance.now() > sliceEnd) {
      await nextTurn();
      if (signal.aborted) return;
      sliceEnd = performance.now() + OUTLINING_SLICE_MS;
    }
    strokeShape(stroke);
  }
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
