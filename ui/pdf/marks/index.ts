export { highlights, type PageChange, SELECTABLE_KINDS, strokes, texts } from './edit.ts';
export { boundsOf, clamp, cornersOf, distance, type Point, type Rect, type Size } from './geometry.ts';
export { highlightShape } from './highlight/index.ts';
export { ink, shiftStroke, strokeIsNear, strokeShape } from './ink/index.ts';
export type { MarkStyle, Paper } from './kind.ts';
export { changedPages, drawingOf, marksOn, sameMarks } from './page.ts';
export type { Shape } from './shape.ts';
export { clampTextBoxPosition, isBlank, TEXT_SIZE_OPTIONS, textBoxLimits, textBoxWidth } from './text/box.ts';

export { textBoxStyle } from './text/layout.ts';
