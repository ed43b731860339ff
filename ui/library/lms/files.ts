import { type DreloSource, isStudyable } from '#contracts/drelo';
import { studyCopyExtension } from '#contracts/office';
import type { LibraryFolder, LibraryLocation } from '../../data/folders.ts';

/** A file of the LMS, with the place in the library where it lies or will lie. */
export type CourseFile = DreloSource & { folderId: string | null };

/** A file whose folder was deleted or moved counts as at its course's root, before the host says so. */
export const courseFilesOf = (sources: DreloSource[], folders: LibraryFolder[]): CourseFile[] =>
  sources
    .filter(({ kind }) => kind === 'file')
    .map((file) => {
      const folder = folders.find(({ id, courseId }) => id === file.folderId && courseId === file.courseId);
      return { ...file, folderId: folder?.id ?? null };
    });

/** Whether a list below the open place names it: a course's root has those of all its folders. */
export const isIn = (location: LibraryLocation, { courseId, folderId }: CourseFile) =>
  courseId === location.courseId && (!location.folderId || folderId === location.folderId);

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
