import type { Stroke } from '#core/schemas/annotations';
import { strokes } from '../../marks/index.ts';
import type { Tool } from './tool.ts';

/** A stroke that takes longer is on its page before it ends, so that a crash takes only the last of it. */
const KEPT_EVERY_MS = 2000;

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
    let keptAt = performance.now();
    function keep(): void {
      editor.changePage(page, (marks) => strokes.add(stroke)(strokes.remove(stroke.id)(marks)));
      keptAt = performance.now();
    }
    showLive(stroke);
    return {
      move(points) {
        stroke = { ...stroke, points: [...stroke.points, ...points] };
        showLive(stroke);
        if (performance.now() - keptAt >= KEPT_EVERY_MS) keep();
      },
      end() {
        keep();
        showLive(null);
      },
    };
  },
};
