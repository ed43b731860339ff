import { type DreloSource, isStudyable } from '#contracts/drelo';
import { studyCopyExtension } from '#contracts/office';

/** A file of the LMS, with the place in the library where it lies or will lie. */
export type CourseFile = DreloSource & { folderId: string | null };

export const courseFilesOf = (sources: DreloSource[]): CourseFile[] =>
  sources.filter(({ kind }) => kind === 'file').map((file) => ({ ...file, folderId: file.folderId ?? null }));

/** No document stands for it, so it gets a card of its own. */
export const needsCard = (file: CourseFile) => file.downloadDeferred || !isStudyable(file);

/** The download that a document was converted from, if it was. */
export function originalOf(documentId: string, files: CourseFile[]) {
  for (const { id, title, versions } of files) {
    const version = versions.find(({ documentIds }) => documentIds.includes(documentId));
    if (version && studyCopyExtension.test(title)) return { sourceId: id, hash: version.hash };
  }
  return undefined;
}
