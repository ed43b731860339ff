import type { Stroke } from '#core/schemas/annotations';
import { hasShape, keepOutline } from '../marks/index.ts';
import { askForMarks } from './marks-thread.ts';
import type { OutlineRequest } from './marks-worker.ts';

const running = new WeakMap<Stroke[], Promise<void>>();

function pack(strokes: Stroke[]) {
  const places = new Float64Array(3 * strokes.reduce((sum, { points }) => sum + points.length, 0));
  let at = 0;
  for (const { points } of strokes) {
    for (const { x, y, pressure } of points) {
      places[at++] = x;
      places[at++] = y;
      places[at++] = pressure;
    }
  }
  const lines = strokes.map(({ size, kind, points }) => ({ size, kind, points: points.length }));
  return { lines, places } satisfies OutlineRequest;
}

/** Outlines a page's strokes beside the page's own thread. What fails here is outlined when it is first shown. */
export function outlineAhead(strokes: Stroke[]): Promise<void> {
  const unknown = strokes.filter((stroke) => !hasShape(stroke));
  if (!unknown.length) return Promise.resolve();
  let outlining = running.get(strokes);
  if (!outlining) {
    const request = pack(unknown);
    outlining = askForMarks('outline', request, [request.places.buffer]).then(
      (outlines) => {
        for (const [index, stroke] of unknown.entries()) {
          const outline = outlines[index];
          if (outline !== undefined) keepOutline(stroke, outline);
        }
      },
      () => {},
    );
    running.set(strokes, outlining);
  }
  return outlining;
}
