import type { Rect, Size } from './geometry.ts';

/** A canvas context that is scaled to page units. */
export type Paper = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** What every kind of mark can do. */
export interface MarkKind<Mark> {
  /** Holds everything that `draw` paints. */
  bounds(mark: Mark, page: Size): Rect;
  draw(paper: Paper, mark: Mark, page: Size): void;
}

export interface MarkStyle {
  color: string;
  size: number;
}

/** A kind whose marks the student can select and give another colour or size. */
export interface EditableKind<Mark> extends MarkKind<Mark> {
  style(mark: Mark): MarkStyle;
  restyle(mark: Mark, style: Partial<MarkStyle>): Mark;
}
