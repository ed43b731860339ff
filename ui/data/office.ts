import { isPresentationFile, type LibraryDocumentView } from '#contracts/office';
import { getLocale } from '#messages/text';
import { mivexLocal } from './bridge.ts';
import { announce } from './events.ts';
import type { LibraryLocation } from './folders.ts';
import { libraryResource } from './library-resource.ts';

/** Has the host convert a file and store it as documents: here, it would hold up the student's pen. */
export async function importOfficeFile(
  file: File,
  { folderId, courseId }: LibraryLocation,
): Promise<LibraryDocumentView[]> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const filename = file.name.normalize('NFC');
  const request = { filename, bytes, folderId, courseId, locale: getLocale() };
  const action = isPresentationFile(file) ? 'import-presentation' : 'import';
  const imported = await mivexLocal().office({ action, ...request });
  announce('desktop:library-changed');
  return imported;
}

/** The ids of the documents that were made from such a file. */
export const officeOriginals = libraryResource(() => mivexLocal().office({ action: 'originals' }));

export const revealOfficeOriginal = (documentId: string) =>
  mivexLocal().office({ action: 'reveal', documentId });
