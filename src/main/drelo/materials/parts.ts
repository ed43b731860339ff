import type { Row } from '#contracts/tables';
import type { LocalFiles } from '../../local/files.ts';
import type { OfficeConverter } from '../../local/office/index.ts';
import type { CoursePdfExtraction, PdfParser } from '../../local/parser/index.ts';
import type { WorkingPdf } from '../../local/working-pdf/index.ts';
import type { DreloStore } from '../store.ts';

/** What it takes to bring a course's file into the library. */
export interface MaterialParts {
  store: DreloStore;
  files: LocalFiles;
  workingPdf: Pick<WorkingPdf, 'restoreFile'>;
  parser: PdfParser;
  office: Pick<OfficeConverter, 'convertOfficePdf' | 'convertPresentation'>;
  /** Given what has been read on the pages of a new document, so that nobody reads it once more. */
  keepText?(
    document: Pick<Row<'documents'>, 'id' | 'storage_path'>,
    read: CoursePdfExtraction,
    pdf: Uint8Array,
  ): void;
}
