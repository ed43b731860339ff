export { type OnConversionProgress, parserPages, type WithParser } from './page.ts';
export { pdfRenderer, type RenderPdf } from './pdf-images.ts';
export { type CoursePdfExtraction, type PdfParser, parserVersion, pdfParser } from './pdf-parser.ts';
export { reusingPages } from './reused-page.ts';
