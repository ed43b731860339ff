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
  /** Shows a stroke that is not on the page yet; null when it has arrived there. */
  showLive(stroke: Stroke | null): void;
}

/** What follows a press. It always ends, but is released only when the student lifts the pointer. */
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
