export { WorkingPdf } from './working-pdf.ts';
