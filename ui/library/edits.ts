// Each edit shows at once, holds a close until it is stored, and tells the student when it fails.
import type { LibraryDocumentView } from '#contracts/office';
import * as m from '#messages';
import { deleteDocument, documents } from '../data/documents.ts';
import { describeActionError } from '../data/errors.ts';
import {
  createFolder,
  deleteFolder,
  folders,
  type LibraryFolder,
  type LibraryLocation,
  moveDocument,
  moveFolder,
  renameFolder,
} from '../data/folders.ts';
import { holdClose } from '../data/pending-saves.ts';
import { findCourse, type TermWithCourses } from '../data/terms.ts';
import { removeTimetableCourse } from '../data/timetable.ts';
import { toast } from '../kit/toast.tsx';
import { canMoveFolder, descendantFolderIds, folderAncestors, MAX_FOLDER_DEPTH } from './folder-tree.ts';
import { courseRoot, type LibraryView } from './view.ts';

const changing =
  <Item>(isChanged: (item: Item) => boolean, values: NoInfer<Partial<Item>>) =>
  (list: Item[]) =>
    list.map((item) => (isChanged(item) ? { ...item, ...values } : item));

async function succeeds(work: Promise<unknown>, failure: string): Promise<boolean> {
  try {
    await holdClose(work);
    return true;
  } catch (error) {
    toast.error(failure, { reason: describeActionError(error) });
    return false;
  }
}

/** Starts all at once and lets each end; then rejects with the title and the reason of the first that failed. */
async function forEachDocument(list: LibraryDocumentView[], work: (id: string) => Promise<void>) {
  const failures: string[] = [];
  await Promise.all(
    list.map(({ id, title }) =>
      work(id).catch((error) => failures.push(`${title}: ${describeActionError(error)}`)),
    ),
  );
  if (failures[0]) throw new Error(failures[0]);
}

export function moveDocumentsTo(moved: LibraryDocumentView[], location: LibraryLocation, failure: string) {
  const ids = new Set(moved.map(({ id }) => id));
  const storing = forEachDocument(moved, (id) => moveDocument(id, location));
  const shown = documents.edit(
    changing(({ id }) => ids.has(id), location),
    storing,
  );
  return succeeds(shown, failure);
}

export async function changeDocumentCourse(
  doc: LibraryDocumentView,
  courseId: string | null,
  terms: TermWithCourses[],
): Promise<boolean> {
  if (!(await moveDocumentsTo([doc], courseRoot(courseId), m.library_err_move_course()))) return false;
  const title = findCourse(terms, courseId)?.title ?? m.library_courses();
  toast.success(courseId ? m.library_moved_to_course({ title }) : m.library_removed_from_course_success());
  return true;
}

export async function moveFolderTo(folderId: string, location: LibraryLocation, list: LibraryFolder[]) {
  const folder = list.find(({ id }) => id === folderId);
  if (!folder || !canMoveFolder(folder, location, list)) return;
  const descendantIds = descendantFolderIds(folderId, list);
  const subtree = new Set<string | null>([folderId, ...descendantIds]);
  const { courseId } = location;
  const place = changing<LibraryFolder>(({ id }) => id === folderId, { parentFolderId: location.folderId });
  const rehome = changing<LibraryFolder>(({ id }) => subtree.has(id), { courseId });
  const rehomeDocuments = changing<LibraryDocumentView>((doc) => subtree.has(doc.folderId), { courseId });

  const storing = moveFolder(folder, descendantIds, location);
  const shown = [
    folders.edit((all) => rehome(place(all)), storing),
    documents.edit(rehomeDocuments, storing),
  ];
  await succeeds(Promise.all(shown), m.library_err_move_folder());
}

/** Returns the new folder's id, unless there is none. */
export async function createFolderHere({ folder, location, library }: LibraryView, userId: string) {
  if (folder && folderAncestors(folder, library.folders).length >= MAX_FOLDER_DEPTH) {
    toast.error(m.library_err_folder_depth());
    return undefined;
  }
  const creating = createFolder(userId, 'New folder', location);
  return (await succeeds(creating, m.library_err_create_folder())) ? (await creating).id : undefined;
}

export async function commitFolderName(folder: LibraryFolder, typed: string): Promise<void> {
  const name = typed.trim();
  if (!name || name === folder.name) return;
  const rename = changing<LibraryFolder>(({ id }) => id === folder.id, { name });
  await succeeds(folders.edit(rename, renameFolder(folder.id, name)), m.library_err_rename_folder());
}

export const deleteOpenFolder = (folderId: string) =>
  succeeds(deleteFolder(folderId), m.library_err_delete_folder());

export const deleteOpenCourse = (courseId: string) =>
  succeeds(removeTimetableCourse(courseId), m.library_err_delete_course());

export function deleteDocuments(list: LibraryDocumentView[]): Promise<boolean> {
  const deleting = forEachDocument(list, deleteDocument);
  return succeeds(deleting, m.library_err_delete_selected());
}
