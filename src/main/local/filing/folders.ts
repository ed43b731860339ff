// Each document of a course is filed once. After that only the student moves it.
import * as z from 'zod/mini';
import {
  type DreloSource,
  documentIdsOf,
  type MaterialCategory,
  materialCategorySchema,
} from '#contracts/drelo';
import type { Row } from '#contracts/tables';
import { CATEGORY_FOLDER_NAMES } from '#shared/category-folders';
import { storedJson } from '../checked.ts';
import type { LocalDatabase } from '../database/index.ts';
import { categoryReader } from './categories.ts';

type Document = Row<'documents'>;

const foldersKey = (courseId: string) => `material-folders:${courseId}`;
const filedKey = (documentId: string) => `material-filed:${documentId}`;

const folderMapSchema = z.record(z.string(), z.string());

const NOT_YET_FILED = `WHERE course_id = ?
  AND NOT EXISTS (SELECT 1 FROM local_preferences WHERE key = '${filedKey('')}' || documents.id) ORDER BY rowid`;

export const markFiled = (database: LocalDatabase, documentId: string) =>
  database.setPreference(filedKey(documentId), '1');

/** The ids of a course's folders by category. The student may have deleted or moved any of them since. */
export function categoryFolders(database: LocalDatabase, courseId: string): Record<string, string> {
  return storedJson(folderMapSchema, database.preference(foldersKey(courseId))) ?? {};
}

function existingFolder(database: LocalDatabase, courseId: string, category: MaterialCategory) {
  const folder = database.find('folders', categoryFolders(database, courseId)[category] ?? '');
  return folder?.course_id === courseId ? folder : undefined;
}

/** The category's folder, else the student's own of that name, else a new one. */
function ensureFolder(database: LocalDatabase, courseId: string, category: MaterialCategory): string {
  const name = CATEGORY_FOLDER_NAMES[category];
  const sameName = 'WHERE course_id = ? AND parent_folder_id IS NULL AND name = ? ORDER BY rowid';
  const { id } =
    existingFolder(database, courseId, category) ??
    database.rows('folders', sameName, [courseId, name])[0] ??
    database.mutate('folders', { user_id: database.userId, course_id: courseId, name });
  const folders = { ...categoryFolders(database, courseId), [category]: id };
  database.setPreference(foldersKey(courseId), JSON.stringify(folders));
  return id;
}

/** The documents of an LMS file that still lie in the course, the newest first. */
function* documentsOf(database: LocalDatabase, source: DreloSource, courseId: string | null) {
  // Not whole rows: every status of a sync asks this of every file.
  const find = database.statement('SELECT id, folder_id FROM documents WHERE id = ? AND course_id = ?');
  for (const id of documentIdsOf(source).reverse()) {
    const document = find.get(id, courseId) as Pick<Document, 'id' | 'folder_id'> | undefined;
    if (document) yield document;
  }
}

function fileCourse(database: LocalDatabase, sources: DreloSource[], courseId: string, unfiled: Document[]) {
  const { sourceOf, ofDocument } = categoryReader(database, sources);

  /** A new version goes where the student keeps the one before it, even if that is no folder at all. */
  function targetOf(document: Document): string | null {
    const source = sourceOf(document.id);
    for (const sibling of source ? documentsOf(database, source, courseId) : []) {
      if (database.preference(filedKey(sibling.id))) return sibling.folder_id;
    }
    return ensureFolder(database, courseId, ofDocument(document).category);
  }

  // Past the row rules: the library is listed only after filing, and one odd row mustn't stop that.
  const move = database.statement('UPDATE documents SET folder_id = ? WHERE id = ?');
  for (const document of unfiled) {
    if (!document.folder_id) move.run(targetOf(document), document.id);
    markFiled(database, document.id);
  }
}

/** Gives each course its four folders and files its loose documents. With nothing to do, it writes nothing. */
export function organizeCourseMaterials(
  database: LocalDatabase,
  sources: DreloSource[],
  courseIds: string[],
): void {
  const work = courseIds
    .map((courseId) => ({
      courseId,
      isFirstRun: !database.preference(foldersKey(courseId)),
      unfiled: database.rows('documents', NOT_YET_FILED, [courseId]),
    }))
    .filter(({ courseId, isFirstRun, unfiled }) => {
      return (isFirstRun || unfiled.length > 0) && database.find('courses', courseId);
    });
  if (work.length === 0) return;
  database.transaction(() => {
    for (const { courseId, isFirstRun, unfiled } of work) {
      if (isFirstRun) {
        for (const category of materialCategorySchema.options) ensureFolder(database, courseId, category);
      }
      fileCourse(database, sources, courseId, unfiled);
    }
  });
}

/** Adds to each file the folder in which its documents lie, or would lie once it is downloaded, and whether any was deleted. */
export function materialLocations(database: LocalDatabase, sources: DreloSource[]): DreloSource[] {
  const { ofSource } = categoryReader(database, sources);
  /** Looked up once: hundreds of files share a few folders. */
  const categoryFolderIds = new Map<string, string | null>();

  function folderOf(source: DreloSource): string | null {
    const { courseId } = source;
    const [newest] = documentsOf(database, source, courseId);
    if (newest) return newest.folder_id;
    const { category } = ofSource(source);
    const key = `${courseId}:${category}`;
    if (!categoryFolderIds.has(key))
      categoryFolderIds.set(key, existingFolder(database, courseId, category)?.id ?? null);
    return categoryFolderIds.get(key) ?? null;
  }
  const stored = new Set(
    database
      .statement('SELECT id FROM documents')
      .all()
      .map(({ id }) => id),
  );
  const isDeleted = ({ versions }: DreloSource) =>
    versions.at(-1)?.documentIds.some((id) => !stored.has(id)) ?? false;
  return sources.map((source) =>
    source.kind === 'file' ? { ...source, folderId: folderOf(source), isDeleted: isDeleted(source) } : source,
  );
}
