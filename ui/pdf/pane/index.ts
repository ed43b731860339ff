export type { OpenDocumentSource } from '../annotate/index.ts';
export { PdfDocumentPane } from './PdfDocumentPane.tsx';
export { annotatedPageNumbers, collectTypedNotes, readPageTexts } from './source.ts';
export { expectDocument } from './storage.ts';
export { drawLastLecture, practiceHandwriting, sampleMarks } from './warm-up.ts';
