export {
  compressPicture,
  copyPages,
  countPdfPages,
  fetchPdfDocument,
  fetchPdfInBackground,
  hideMarks,
  isPrint,
  loadPageBitmap,
  loadPageLabels,
  loadPageText,
  loadPlainText,
  openPdfDocument,
  type PdfDocument,
  type PdfPart,
  renderPageJpeg,
  renderPdfThumbnail,
  splitPdf,
} from './document.ts';
export {
  type PageSize,
  type PageViewport,
  type Point,
  toPdfPoint,
  type ViewportRect,
} from './geometry.ts';
export { drawPage, type PageCanvas } from './page-canvas.ts';
export type { PageBitmap } from './protocol.ts';
export { startPdfEngine, warmPdfEngine } from './start.ts';
export type { PageTextLayer, TextLayerCharacter } from './text-layer.ts';
