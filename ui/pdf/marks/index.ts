export { joinMarks } from '#shared/marks';
export { changedPlace } from './changed-place.ts';
export { highlights, type PageChange, SELECTABLE_KINDS, strokes, texts } from './edit.ts';
export {
  boundsOf,
  clamp,
  cornersOf,
  distance,
  type Line,
  type Point,
  type Rect,
  type Size,
} from './geometry.ts';
export { highlight, highlightShape } from './highlight/index.ts';
export { hasShape, ink, keepOutline, shiftStroke, strokeIsNear, strokeShape } from './ink/index.ts';
export { strokeOutline } from './ink/outline.ts';
export type { MarkStyle } from './kind.ts';
export { changedPages, drawMarks, marksOn, sameMarks } from './page.ts';
export { fillShape, SHAPE_UNITS, type Shape } from './shape.ts';
export { clampTextBoxPosition, isBlank, TEXT_SIZE_OPTIONS, textBoxLimits, textBoxWidth } from './text/box.ts';
export { loadFonts, textBox } from './text/index.ts';

export { textBoxStyle } from './text/layout.ts';
