export { type ConvertedPdf, OfficeConverter } from './converter.ts';
