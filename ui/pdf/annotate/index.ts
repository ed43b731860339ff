export type { AnnotationStorage, OpenDocumentSource, StoredDocument } from './annotated-document.ts';
export { PdfAnnotator, type WorkspaceLink } from './PdfAnnotator.tsx';
