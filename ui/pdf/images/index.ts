export { renderAnnotationAppearances } from './appearances.ts';
export { outlineAhead } from './outlines.ts';
export { captureRegionScreenshot, normalizeCaptureRegion, type ScreenshotCapture } from './screenshot.ts';
export { uploadChosenPages, uploadDocumentPages, uploadPastPaperPages } from './uploads.ts';
