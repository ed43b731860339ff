export type { AnnotationStorage, OpenDocumentSource, StoredDocument } from './open-document.ts';
export { PdfAnnotator, type WorkspaceLink } from './PdfAnnotator.tsx';
