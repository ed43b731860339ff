import { type Line, type Point, strokeIsNear, strokes } from '../../marks/index.ts';
import type { Tool } from './tool.ts';

/** In screen pixels, whatever the zoom. */
const REACH = 8;

export const eraser: Tool = {
  press({ editor, page, scale, point }) {
    let last: Point = point;
    function erase(points: Point[]) {
      const ways = points.map((to, index): Line => [points[index - 1] ?? last, to]);
      last = points.at(-1) ?? last;
      editor.changePage(
        page,
        strokes.removeWhere((stroke) => ways.some((way) => strokeIsNear(stroke, way, REACH / scale))),
      );
    }
    erase([point]);
    return { move: erase };
  },
};
