export { type ParserPage, parserPages, type WithParser } from './page.ts';
export { pdfRenderer, type RenderPdf } from './pdf-images.ts';
