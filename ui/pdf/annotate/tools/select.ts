import { marksOn, shiftStroke, strokes } from '../../marks/index.ts';
import type { Tool } from './tool.ts';

export const select: Tool = {
  press({ editor, page, point: start, strokeId }) {
    const stroke = strokeId && strokes.find(marksOn(editor.state.annotations, page), strokeId);
    if (!stroke) return {};
    const { color, strokeSize } = editor.state;
    editor.select({ page, kind: 'stroke', id: stroke.id });
    return {
      cancel() {
        editor.changePage(
          page,
          strokes.update(stroke.id, () => stroke),
        );
        editor.deselect();
        editor.setColor(color);
        editor.setSize('stroke', strokeSize);
      },
      move(points) {
        const { x, y } = points.at(-1) ?? start;
        const moved = shiftStroke(stroke, { x: x - start.x, y: y - start.y });
        editor.changePage(
          page,
          strokes.update(stroke.id, () => moved),
        );
      },
    };
  },
};
