import type { Stroke, StrokePoint } from '#core/schemas/annotations';
import type { Size } from '../../marks/index.ts';
import type { AnnotationEditor } from '../editor.ts';

export interface Press {
  editor: AnnotationEditor;
  page: number;
  size: Size;
  /** Screen pixels per page unit. */
  scale: number;
  point: StrokePoint;
  /** The stroke under the pointer. */
  strokeId: string | undefined;
  /** Shows a stroke while it is drawn. Null removes it once it is on the page. */
  showLive(stroke: Stroke | null): void;
}

/** Handles the pointer after a press. `end` is always called, `release` only when the student lifts the pointer. */
export interface Gesture {
  /** All the points since the last frame: a pen reports several. */
  move?(points: StrokePoint[]): void;
  release?(point: StrokePoint): void;
  /** The browser has taken the pointer away, mostly to scroll. */
  cancel?(): void;
  end?(): void;
}

export interface Tool {
  press(press: Press): Gesture;
}
