import type { LocalFiles } from '../../local/files.ts';
import type { OfficeConverter } from '../../local/office/index.ts';
import type { PdfParser } from '../../local/parser/index.ts';
import type { WorkingPdf } from '../../local/working-pdf/index.ts';
import type { DreloStore } from '../store.ts';

/** What it takes to bring a course's file into the library. */
export interface MaterialParts {
  store: DreloStore;
  files: LocalFiles;
  workingPdf: Pick<WorkingPdf, 'restoreFile'>;
  parser: PdfParser;
  office: Pick<OfficeConverter, 'convertOfficePdf' | 'convertPresentation'>;
}
