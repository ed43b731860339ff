export type { PdfFindMatch } from './matches.ts';
export { usePdfFind } from './use-pdf-find.tsx';
