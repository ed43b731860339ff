// A course that is removed from the library and selected again gets back its folders, documents and timetable.
import { z } from 'zod';
import { storedJson } from '../local/checked.ts';
import { assignTimetableColors, type LocalDatabase } from '../local/database/index.ts';
import { categoryFolders } from '../local/filing/index.ts';

const WHEN_REMOVED = 'BEFORE DELETE ON courses WHEN EXISTS (SELECT 1 FROM drelo_courses WHERE id=OLD.id)';

// Folders and documents outlive their course, so their places are enough; meetings go with it.
const TRIGGERS = `
  DROP TRIGGER IF EXISTS drelo_keep_removed_course_library;
  CREATE TRIGGER drelo_keep_removed_course_library ${WHEN_REMOVED} BEGIN
    INSERT OR REPLACE INTO local_preferences VALUES ('drelo-removed-library:' || OLD.id, json_object(
      'folders', json((SELECT json_group_array(json_object('id', id, 'container', parent_folder_id))
        FROM folders WHERE course_id=OLD.id)),
      'documents', json((SELECT json_group_array(json_object('id', id, 'container', folder_id))
        FROM documents WHERE course_id=OLD.id))));
  END;
  DROP TRIGGER IF EXISTS drelo_keep_removed_timetable;
  CREATE TRIGGER drelo_keep_removed_timetable ${WHEN_REMOVED} BEGIN
    INSERT OR REPLACE INTO local_preferences VALUES ('drelo-removed-timetable:' || OLD.id, json_object(
      'visible', OLD.in_timetable,
      'color', OLD.color,
      'meetings', json((SELECT json_group_array(json_object(
          'id', id, 'created_at', created_at, 'day_of_week', day_of_week, 'starts_at', starts_at,
          'ends_at', ends_at, 'room', room, 'period_label', period_label))
        FROM course_meetings WHERE course_id=OLD.id))));
  END;`;

/** Lists inside a saved value may be JSON texts themselves. */
const savedList = <Item extends z.ZodType>(item: Item) =>
  z.preprocess(
    (value) => (typeof value === 'string' ? storedJson(z.unknown(), value) : value),
    z.array(item),
  );

const places = savedList(z.object({ id: z.string(), container: z.string().nullable() }));
const layoutSchema = z.object({ folders: places, documents: places });
const timetableSchema = z.object({
  visible: z.number(),
  color: z.string().nullable(),
  meetings: savedList(z.looseObject({ day_of_week: z.number(), starts_at: z.string(), ends_at: z.string() })),
});

type Layout = z.infer<typeof layoutSchema>;

export function keepRemovedCourses(database: LocalDatabase): void {
  database.db.exec(TRIGGERS);
}

/** What the student has moved elsewhere meanwhile stays there; what lies in a folder of the course goes with it. */
export function restoreCourseLibrary(database: LocalDatabase, courseId: string): void {
  const key = `drelo-removed-library:${courseId}`;
  const saved = database.preference(key);
  if (saved === '' || !database.find('courses', courseId)) return;
  const layout = saved ? storedJson(layoutSchema, saved) : categoryLayout(database, courseId);
  if (!layout) return;

  const restorePlaces = (table: 'folders' | 'documents', container: string, places: Layout['folders']) =>
    database.db
      .prepare(
        `UPDATE ${table} SET course_id=:courseId WHERE course_id IS NULL AND (
           ${container} IN (SELECT id FROM folders WHERE course_id=:courseId)
           OR ${container} IS NULL AND id IN (
             SELECT value->>'id' FROM json_each(:places) WHERE value->>'container' IS NULL))`,
      )
      .run({ courseId, places: JSON.stringify(places) }).changes;

  database.transaction(() => {
    let restored: number;
    do restored = restorePlaces('folders', 'parent_folder_id', layout.folders);
    while (restored > 0); // each round opens the way for the level below
    restorePlaces('documents', 'folder_id', layout.documents);
    database.setPreference(key, '');
  });
}

/** A timetable that the student has built anew meanwhile is kept. */
export function restoreCourseTimetable(database: LocalDatabase, courseId: string): void {
  const key = `drelo-removed-timetable:${courseId}`;
  const saved = database.preference(key);
  const course = database.find('courses', courseId);
  if (!saved || !course) return;
  const timetable = storedJson(timetableSchema, saved);
  database.transaction(() => {
    const meetings = database.rows('course_meetings', ' WHERE course_id=?', [courseId]);
    if (timetable && !course.in_timetable && meetings.length === 0) {
      database.db
        .prepare('UPDATE courses SET in_timetable=?, color=COALESCE(color, ?) WHERE id=?')
        .run(timetable.visible, timetable.color, courseId);
      for (const meeting of timetable.meetings) {
        database.mutate('course_meetings', { ...meeting, course_id: courseId });
      }
      assignTimetableColors(database.db);
    }
    database.setPreference(key, '');
  });
}

/** For a course that was removed with no layout saved: its category folders, if they lie untouched. */
function categoryLayout(database: LocalDatabase, courseId: string): Layout | undefined {
  const rootIds = Object.values(categoryFolders(database, courseId));
  const all = database.rows('folders');
  const folders = all.filter(({ id }) => rootIds.includes(id));
  if (folders.length < 2 || folders.some((root) => root.course_id || root.parent_folder_id)) return undefined;
  for (const { id } of folders) {
    folders.push(...all.filter((folder) => folder.parent_folder_id === id && !folder.course_id));
  }
  const documents = folders.flatMap(({ id }) => database.rows('documents', ' WHERE folder_id=?', [id]));
  return {
    folders: folders.map(({ id, parent_folder_id }) => ({ id, container: parent_folder_id })),
    documents: documents.map(({ id, folder_id }) => ({ id, container: folder_id })),
  };
}
