import type { Paper } from './kind.ts';

/** Shape units in one page unit. Whole numbers are several times quicker to write out than fractions. */
export const SHAPE_UNITS = 100;

/** A filled outline. The screen shows it as an SVG path, stamps and page images fill it on a canvas. */
export interface Shape {
  /** In whole `SHAPE_UNITS`. */
  path: string;
  color: string;
  /** Below 1 the shape is a marker's: it multiplies with the page, so that the words stay black. */
  opacity: number;
}

export function fillShape(paper: Paper, { path, color, opacity }: Shape): void {
  paper.save();
  paper.fillStyle = color;
  paper.globalAlpha = opacity;
  if (opacity < 1) paper.globalCompositeOperation = 'multiply';
  paper.scale(1 / SHAPE_UNITS, 1 / SHAPE_UNITS);
  paper.fill(new Path2D(path));
  paper.restore();
}
