export { sourceStamp } from './source-stamp.ts';
export { WorkingPdf } from './working-pdf.ts';
