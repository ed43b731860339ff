import { dataOf } from '#contracts/local-client';
import type { Row } from '#contracts/tables';
import { shownFolderName } from '#shared/category-folders';
import { localClient } from './client.ts';
import { libraryResource } from './library-resource.ts';

export interface LibraryFolder {
  id: string;
  name: string;
  createdAt: string;
  parentFolderId: string | null;
  courseId: string | null;
}

/** A folder, the root of a course (no folder) or the root of the library (neither). */
export interface LibraryLocation {
  folderId: string | null;
  courseId: string | null;
}

const columns = 'id, name, created_at, parent_folder_id, course_id';
const folderRows = () => localClient.from('folders');

const folderOf = (
  row: Pick<Row<'folders'>, 'id' | 'name' | 'created_at' | 'parent_folder_id' | 'course_id'>,
): LibraryFolder => ({
  id: row.id,
  name: row.course_id && !row.parent_folder_id ? shownFolderName(row.name) : row.name,
  createdAt: row.created_at,
  parentFolderId: row.parent_folder_id,
  courseId: row.course_id,
});

/** The newest first. */
export async function listFolders(): Promise<LibraryFolder[]> {
  const rows = await dataOf(folderRows().select(columns).order('created_at', { ascending: false }));
  return rows.map(folderOf);
}

export const folders = libraryResource(listFolders);

export async function createFolder(
  userId: string,
  name: string,
  { folderId, courseId }: LibraryLocation,
): Promise<LibraryFolder> {
  const row = { user_id: userId, name, parent_folder_id: folderId, course_id: courseId };
  return folderOf(await dataOf(folderRows().insert(row).select(columns).single()));
}

export async function renameFolder(id: string, name: string): Promise<void> {
  await dataOf(folderRows().update({ name }).eq('id', id));
}

/** Its documents and child folders stay, at the root of their course. */
export async function deleteFolder(id: string): Promise<void> {
  await dataOf(folderRows().delete().eq('id', id));
}

export async function moveDocument(id: string, { folderId, courseId }: LibraryLocation): Promise<void> {
  await dataOf(
    localClient.from('documents').update({ folder_id: folderId, course_id: courseId }).eq('id', id),
  );
}

/** Everything in the folder takes the new course with it. */
export async function moveFolder(
  folder: LibraryFolder,
  descendantIds: string[],
  location: LibraryLocation,
): Promise<void> {
  const place = ({ folderId, courseId }: LibraryLocation) =>
    dataOf(folderRows().update({ parent_folder_id: folderId, course_id: courseId }).eq('id', folder.id));
  const rehomeDescendants = async (courseId: string | null) => {
    if (descendantIds.length)
      await dataOf(folderRows().update({ course_id: courseId }).in('id', descendantIds));
  };

  await place(location);
  try {
    await rehomeDescendants(location.courseId);
    await dataOf(
      localClient
        .from('documents')
        .update({ course_id: location.courseId })
        .in('folder_id', [folder.id, ...descendantIds]),
    );
  } catch (error) {
    // A document or folder whose course isn't that of its parent folder would be shown nowhere.
    await place({ folderId: folder.parentFolderId, courseId: folder.courseId });
    await rehomeDescendants(folder.courseId);
    throw error;
  }
}
