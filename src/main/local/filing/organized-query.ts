import type { DreloSource } from '#contracts/drelo';
import type { LocalQuery, LocalResult } from '#contracts/local-query';
import type { LocalDatabase } from '../database/index.ts';
import { markFiled, organizeCourseMaterials } from './folders.ts';

const libraryTables = ['documents', 'folders', 'courses'];

/** What filing needs to know of the LMS. */
interface Materials {
  sources(): DreloSource[];
  /** All courses but the archived ones. */
  activeCourseIds(): string[];
}

/** Runs a query of the page, which thereby never sees a document that is still to be filed. */
export function executeOrganizedQuery(
  database: LocalDatabase,
  materials: Materials,
  query: LocalQuery,
): LocalResult {
  if (!libraryTables.includes(query.table)) return database.execute(query);
  if (movesDocuments(query)) return moveByStudent(database, query);
  const organize = () => organizeCourseMaterials(database, materials.sources(), materials.activeCourseIds());
  if (query.action === 'select') {
    try {
      organize();
    } catch (error) {
      // On a full disk nothing can be filed, but the library can be read.
      console.error('Could not file new documents:', error);
    }
  }
  if (query.action !== 'insert') return database.execute(query);
  // Together: after a failure, the page takes back the file that the row names.
  return database.durably(() => {
    const result = database.execute(query);
    if (!result.error) organize();
    return result;
  });
}

const movesDocuments = ({ table, action, values = {} }: LocalQuery) =>
  table === 'documents' && action === 'update' && ('folder_id' in values || 'course_id' in values);

/** What the student has put somewhere, even loose into a course, stays there. */
function moveByStudent(database: LocalDatabase, query: LocalQuery): LocalResult {
  const { table, filters, or } = query;
  return database.durably(() => {
    const moved = database.execute({ table, action: 'select', select: 'id', filters, or });
    const result = database.execute(query);
    if (!result.error) for (const { id } of moved.data as { id: string }[]) markFiled(database, id);
    return result;
  });
}
