import type { Stroke } from '#core/schemas/annotations';
import { strokes } from '../../marks/index.ts';
import type { Tool } from './tool.ts';

export const pen: Tool = {
  press({ editor, page, point, showLive }) {
    const { color, strokeSize: size } = editor.state;
    let stroke: Stroke = {
      id: crypto.randomUUID(),
      color,
      size,
      points: [point],
      kind: 'ink',
      createdAt: Date.now(),
    };
    showLive(stroke);
    return {
      move(points) {
        stroke = { ...stroke, points: [...stroke.points, ...points] };
        showLive(stroke);
      },
      end() {
        editor.changePage(page, strokes.add(stroke));
        showLive(null);
      },
    };
  },
};
