import { Failure } from '#contracts/failures';
import { MAX_FILE_BYTES } from '#contracts/fields';
import { type LibraryDocumentView, officeKindOf, studyFileNames } from '#contracts/office';
import type { ConversionProgress } from '#contracts/parser';
import * as m from '#messages';
import { PAGES_PER_UPLOAD_PART, rangeSuffix } from '#shared/page-ranges';
import { readChosenFile } from '../data/chosen-file.ts';
import { createDocuments, type DocumentPart, MAX_UPLOAD_FILE_MB, titleOf } from '../data/documents.ts';
import type { LibraryLocation } from '../data/folders.ts';
import { importOfficeFile } from '../data/office.ts';
import { countPdfPages, splitPdf } from '../pdf/engine/index.ts';

const isOfficeFile = (file: File) => officeKindOf(file.name) !== undefined;
const isPdf = (file: File) => file.type === 'application/pdf' || /\.pdf$/i.test(file.name);

/** Says it once for all files that have the same fault. */
export type Refusal = (names: string) => string;

const notStudied: Refusal = (name) =>
  m.library_err_not_supported_office({ name, kinds: studyFileNames({ withExtensions: true }) });
const tooLarge: Refusal = (name) => m.library_err_too_large({ name, max: MAX_UPLOAD_FILE_MB });

/** What to say of a file that is not even tried. */
export function refusalOf(file: File): Refusal | undefined {
  if (!isPdf(file) && !isOfficeFile(file)) return notStudied;
  return file.size > MAX_FILE_BYTES ? tooLarge : undefined;
}

/** A short PDF is its own only part, byte for byte. */
async function* splitUploadPdf(
  file: File,
  bytes: Uint8Array,
  pageCount: number,
): AsyncGenerator<DocumentPart> {
  if (pageCount <= PAGES_PER_UPLOAD_PART) return yield { file, pageCount };
  for await (const { bytes: part, firstPage, lastPage } of splitPdf(bytes, PAGES_PER_UPLOAD_PART)) {
    const name = `${titleOf(file, 'Untitled')}${rangeSuffix({ firstPage, lastPage })}.pdf`;
    yield { file: new File([part], name, { type: 'application/pdf' }), pageCount: lastPage - firstPage + 1 };
  }
}

/** Stores all of the file or nothing; a failure says why in the student's words. */
export async function importFile(
  file: File,
  userId: string,
  location: LibraryLocation,
  onProgress: (progress: ConversionProgress) => void,
): Promise<LibraryDocumentView[]> {
  if (file.size === 0) throw new Failure('fileEmpty');
  if (isOfficeFile(file)) return importOfficeFile(file, location, onProgress);
  const bytes = await readChosenFile(file);
  const parts = splitUploadPdf(file, bytes, await countPdfPages(bytes));
  return createDocuments(parts, userId, location.folderId, location.courseId);
}
