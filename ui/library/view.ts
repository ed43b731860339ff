import type { DreloSnapshot } from '#contracts/drelo';
import type { LibraryDocumentView } from '#contracts/office';
import { shownCategoryNames } from '#shared/category-folders';
import { finderOf } from '#shared/search';
import type { LibraryFolder, LibraryLocation } from '../data/folders.ts';
import { findCourse, readSelectedTerm, resolveSelectedTerm, type TermWithCourses } from '../data/terms.ts';
import { type CourseFile, needsCard } from './lms/files.ts';

/** All that the student has. */
export interface Library {
  documents: LibraryDocumentView[];
  folders: LibraryFolder[];
  terms: TermWithCourses[];
  drelo: DreloSnapshot;
  courseFiles: CourseFile[];
}

export interface LibrarySearch {
  term?: string;
  course?: string;
  folder?: string;
}

export type LibraryView = ReturnType<typeof viewOf>;

export const LIBRARY_ROOT: LibraryLocation = { folderId: null, courseId: null };

export const courseRoot = (courseId: string | null): LibraryLocation => ({ folderId: null, courseId });

export const isAt = (one: LibraryLocation, other: LibraryLocation) =>
  one.folderId === other.folderId && one.courseId === other.courseId;

function categoryRank({ name }: LibraryFolder): number {
  const names = shownCategoryNames();
  return names.includes(name) ? names.indexOf(name) : names.length;
}

/** The place that an address names, with what is shown there. The search text counts at the top level only. */
export function viewOf(library: Library, search: LibrarySearch, searchText: string, today: string) {
  const { documents, folders, terms } = library;
  const folder = folders.find(({ id }) => id === search.folder);
  // With a deleted course in the address, the library shows its top level, so that nothing is added to it.
  const isThere =
    findCourse(terms, search.course) ??
    [...folders, ...documents].find((one) => one.courseId === search.course);
  const courseId = folder ? folder.courseId : ((isThere && search.course) ?? null);
  const location: LibraryLocation = { folderId: folder?.id ?? null, courseId };
  const isTop = isAt(location, LIBRARY_ROOT);
  const query = isTop ? searchText.trim() : '';

  const named = { term: search.term, course: courseId ?? undefined };
  const { termId, courses: allowedCourses } = resolveSelectedTerm(library, named, readSelectedTerm(), today);
  const term = terms.find(({ id }) => id === termId);

  const isNamed = finderOf(query);
  const isFound = (doc: LibraryLocation & { title: string }) =>
    (!doc.courseId || allowedCourses.some(({ id }) => id === doc.courseId)) && isNamed(doc.title);
  const isShown = query ? isFound : (doc: LibraryLocation) => isAt(doc, location);
  const filesWithCards = library.courseFiles.filter(needsCard);
  const foldersHere = folders
    .filter((each) => isAt({ folderId: each.parentFolderId, courseId: each.courseId }, location))
    .sort((one, other) => categoryRank(one) - categoryRank(other));

  return {
    library,
    location,
    folder,
    course: findCourse(terms, courseId),
    term,
    allowedCourses,
    query,
    courseTiles: isTop && !query ? allowedCourses : [],
    folderTiles: query ? [] : foldersHere,
    documentTiles: documents.filter(isShown),
    fileTiles: filesWithCards.filter(isShown),
    /** All that is counted as a document, wherever it lies. */
    counted: [...documents, ...filesWithCards],
  };
}

export const courseDocumentCount = ({ counted }: LibraryView, courseId: string | null) =>
  counted.filter((doc) => doc.courseId === courseId).length;

/** The link to a place. A folder outside the courses belongs to no term. */
export function linkTo({ folderId, courseId }: LibraryLocation, { term }: Pick<LibraryView, 'term'>) {
  const search: LibrarySearch = {
    term: courseId || !folderId ? term?.id : undefined,
    course: courseId ?? undefined,
    folder: folderId ?? undefined,
  };
  return { to: '/library', search } as const;
}
