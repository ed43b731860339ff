import type { LibraryFolder, LibraryLocation } from '../data/folders.ts';

export const MAX_FOLDER_DEPTH = 3;

export const folderLocation = ({ id, courseId }: LibraryFolder): LibraryLocation => ({
  folderId: id,
  courseId,
});

/** From the top-level folder down to this one. */
export function folderAncestors(folder: LibraryFolder, folders: LibraryFolder[]): LibraryFolder[] {
  const chain = [folder];
  for (;;) {
    const parent = folders.find(({ id }) => id === chain[0]?.parentFolderId);
    if (!parent || chain.includes(parent)) return chain;
    chain.unshift(parent);
  }
}

export const folderPathLabel = (folder: LibraryFolder, folders: LibraryFolder[]) =>
  folderAncestors(folder, folders)
    .map(({ name }) => name)
    .join(' / ');

/** The children first, then theirs. */
export function descendantFolderIds(folderId: string, folders: LibraryFolder[]): string[] {
  const found = new Set([folderId]);
  for (const parentId of found) {
    for (const { id, parentFolderId } of folders) if (parentFolderId === parentId) found.add(id);
  }
  return [...found].slice(1);
}

/** Of the folder and every folder below it. */
export function folderDocumentCount(
  folderId: string,
  folders: LibraryFolder[],
  documents: Pick<LibraryLocation, 'folderId'>[],
): number {
  const subtree = new Set<string | null>([folderId, ...descendantFolderIds(folderId, folders)]);
  return documents.filter((doc) => subtree.has(doc.folderId)).length;
}

/** Not into itself, not into one of its own, and not to where it is. */
export function canMoveFolder(folder: LibraryFolder, to: LibraryLocation, folders: LibraryFolder[]): boolean {
  const isThere = folder.parentFolderId === to.folderId && folder.courseId === to.courseId;
  const subtree = [folder.id, ...descendantFolderIds(folder.id, folders)];
  return !isThere && !subtree.some((id) => id === to.folderId);
}
