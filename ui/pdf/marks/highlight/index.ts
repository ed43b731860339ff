import type { PdfHighlight } from '#core/schemas/annotations';
import { boundsOf, cornersOf } from '../geometry.ts';
import type { MarkKind } from '../kind.ts';
import { fillShape, type Shape } from '../shape.ts';

/** One path for all its lines, so that it is no darker where two of them overlap. */
export const highlightShape = ({ rects, color }: PdfHighlight): Shape => ({
  path: rects.map(({ x, y, width, height }) => `M${x} ${y}h${width}v${height}h${-width}Z`).join(''),
  color,
  opacity: 0.42,
});

export const highlight: MarkKind<PdfHighlight> = {
  bounds: ({ rects }) => boundsOf(rects.flatMap(cornersOf)),
  draw: (paper, mark) => fillShape(paper, highlightShape(mark)),
};
