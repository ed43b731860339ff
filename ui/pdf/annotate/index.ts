export type { OpenDocumentSource } from './annotated-document.ts';
export type { OtherVersion } from './other-version.ts';
export { PdfAnnotator, type WorkspaceLink } from './PdfAnnotator.tsx';
export type { AnnotationStorage, Editing, StoredDocument } from './stored-editor.ts';
