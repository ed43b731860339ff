export type {
  AnnotationStorage,
  Editing,
  OpenDocumentSource,
  StoredDocument,
} from './annotated-document.ts';
export { type OtherVersion, placeIn } from './other-version.ts';
export { PdfAnnotator, type WorkspaceLink } from './PdfAnnotator.tsx';
