import { dataOf } from '#contracts/local-client';
import { localClient } from './client.ts';
import { libraryResource } from './library-resource.ts';

export interface LibraryFolder {
  id: string;
  name: string;
  createdAt: string;
  parentFolderId: string | null;
  courseId: string | null;
}

/** The newest first. */
export async function listFolders(): Promise<LibraryFolder[]> {
  const rows = await dataOf(
    localClient
      .from('folders')
      .select('id, name, created_at, parent_folder_id, course_id')
      .order('created_at', { ascending: false }),
  );
  return rows.map((row) => ({
    id: row.id,
    name: row.name,
    createdAt: row.created_at,
    parentFolderId: row.parent_folder_id,
    courseId: row.course_id,
  }));
}

export const folders = libraryResource(listFolders);
