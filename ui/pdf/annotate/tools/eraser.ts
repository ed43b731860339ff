import { type Point, strokeIsNear, strokes } from '../../marks/index.ts';
import type { Tool } from './tool.ts';

/** In screen pixels, whatever the zoom. */
const REACH = 8;

export const eraser: Tool = {
  press({ editor, page, scale, point }) {
    const erase = (points: Point[]) =>
      editor.changePage(
        page,
        strokes.removeWhere((stroke) => points.some((at) => strokeIsNear(stroke, at, REACH / scale))),
      );
    erase([point]);
    return { move: erase };
  },
};
