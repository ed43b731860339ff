import { type LibraryDocumentView, type OfficeRequest, presentationExtension } from '#contracts/office';
import type { ConversionProgress } from '#contracts/parser';
import { getLocale } from '#messages/text';
import { mivexLocal } from './bridge.ts';
import { readChosenFile } from './chosen-file.ts';
import { announce } from './events.ts';
import type { LibraryLocation } from './folders.ts';
import { libraryResource } from './library-resource.ts';

/** Has the host convert a file and store it as documents: here, it would hold up the student's pen. */
export async function importOfficeFile(
  file: File,
  { folderId, courseId }: LibraryLocation,
  onProgress: (progress: ConversionProgress) => void,
): Promise<LibraryDocumentView[]> {
  const bytes = await readChosenFile(file);
  const filename = file.name.normalize('NFC');
  const request = { filename, bytes, folderId, courseId, locale: getLocale() };
  const imported = presentationExtension.test(file.name)
    ? await importPresentation(request, onProgress)
    : await mivexLocal().office({ action: 'import', ...request });
  announce('desktop:library-changed');
  return imported;
}

async function importPresentation(
  request: Omit<Extract<OfficeRequest, { action: 'import-presentation' }>, 'action' | 'importId'>,
  onProgress: (progress: ConversionProgress) => void,
) {
  const importId = crypto.randomUUID();
  const stop = mivexLocal().onOfficeProgress((id, progress) => {
    if (id === importId) onProgress(progress);
  });
  try {
    return await mivexLocal().office({ action: 'import-presentation', importId, ...request });
  } finally {
    stop();
  }
}

/** The ids of the documents that were made from such a file. */
export const officeOriginals = libraryResource(() => mivexLocal().office({ action: 'originals' }));

export const revealOfficeOriginal = (documentId: string) =>
  mivexLocal().office({ action: 'reveal', documentId });
