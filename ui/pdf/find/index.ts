export type { PdfFindMatch } from './matches.ts';
export { type PdfFind, usePdfFind } from './use-pdf-find.tsx';
