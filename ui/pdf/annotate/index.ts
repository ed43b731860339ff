export type {
  AnnotationStorage,
  Editing,
  OpenDocumentSource,
  StoredDocument,
} from './annotated-document.ts';
export type { OtherVersion } from './other-version.ts';
export { PdfAnnotator, type WorkspaceLink } from './PdfAnnotator.tsx';
