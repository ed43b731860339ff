export type { OpenDocumentSource } from '../annotate/index.ts';
export { PdfDocumentPane } from './PdfDocumentPane.tsx';
export { peek } from './read.ts';
export { annotatedPageNumbers, collectTypedNotes, readPageTexts } from './source.ts';
export { warmDocument } from './storage.ts';
