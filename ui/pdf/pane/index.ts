export type { OpenDocumentSource } from '../annotate/index.ts';
export { PdfDocumentPane } from './PdfDocumentPane.tsx';
