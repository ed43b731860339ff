import { distance } from '../../marks/index.ts';
import type { Tool } from './tool.ts';

/** In screen pixels: from here on a press is a drag, which places no box. */
const DRAG = 5;

export const text: Tool = {
  press: ({ editor, page, size, scale, point: start }) => ({
    release(point) {
      if (distance(start, point) * scale < DRAG) editor.createText(page, size, point);
    },
  }),
};
