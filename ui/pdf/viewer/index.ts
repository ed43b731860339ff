export { jumpToPdfPage, type PdfJump, type PdfJumpOptions } from './jump.ts';
export * from './linked-scrolling.ts';
export { PdfPageScroller } from './PdfPageScroller.tsx';
export type { DrawnPage } from './PdfPageView.tsx';
export { lastPagePreference, readReadingState, writeReadingState } from './reading-state.ts';
export { useScrollMemory } from './scroll-memory.ts';
export { clampScrollTop, createSmoothScroller, SCROLL_KEYS } from './smooth-scroller.ts';
export { usePdfZoom, useZoomKeys } from './zoom.ts';
