export type { AnnotationStorage, OpenDocumentSource } from './open-document.ts';
export { PdfAnnotator, type WorkspaceLink } from './PdfAnnotator.tsx';
