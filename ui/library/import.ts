import { Failure } from '#contracts/failures';
import { MAX_FILE_BYTES } from '#contracts/fields';
import { isPresentationFile, type LibraryDocumentView, officeFileExtension } from '#contracts/office';
import * as m from '#messages';
import { PAGES_PER_UPLOAD_PART, rangeSuffix } from '#shared/page-ranges';
import { createDocuments, type DocumentPart, MAX_UPLOAD_FILE_MB, titleOf } from '../data/documents.ts';
import type { LibraryLocation } from '../data/folders.ts';
import { importOfficeFile } from '../data/office.ts';
import { countPdfPages, splitPdf } from '../pdf/engine/index.ts';

export const LIBRARY_UPLOAD_ACCEPT =
  'application/pdf,.pdf,.pptx,.ppt,application/vnd.openxmlformats-officedocument.presentationml.presentation,' +
  'application/vnd.ms-powerpoint,.docx,.hwp,.hwpx';

const isOfficeFile = (file: File) => officeFileExtension.test(file.name) || isPresentationFile(file);
const isPdf = (file: File) => file.type === 'application/pdf' || /\.pdf$/i.test(file.name);

/** Why the file is not even tried, if so. */
export function refusalOf(file: File): string | undefined {
  const { name, size } = file;
  if (!isPdf(file) && !isOfficeFile(file)) {
    return m.library_err_not_supported_office({ name });
  }
  return size > MAX_FILE_BYTES ? m.library_err_too_large({ name, max: MAX_UPLOAD_FILE_MB }) : undefined;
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
): Promise<LibraryDocumentView[]> {
  if (file.size === 0) throw new Failure('fileEmpty');
  if (isOfficeFile(file)) return importOfficeFile(file, location);
  const bytes = new Uint8Array(await file.arrayBuffer());
  const parts = splitUploadPdf(file, bytes, await countPdfPages(bytes));
  return createDocuments(parts, userId, location.folderId, location.courseId);
}
