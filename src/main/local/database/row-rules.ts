import * as z from 'zod/mini';
import { Failure } from '#contracts/failures';
import { integerOf, listOf, textOf, trimmedTextOf } from '#contracts/fields';
import type { TableName } from '#contracts/tables';
import { PdfHighlightSchema, StrokeSchema, TextBoxSchema } from '#core/schemas/annotations';
import { DayOfWeekSchema } from '#core/schemas/meetings';
import { QuestionTypeSchema } from '#core/schemas/questions';
import { mayHavePage, PAGES_PER_UPLOAD_PART } from '#shared/page-ranges';
import { checked } from '../checked.ts';
import { requestContext } from '../request-context.ts';
import type { LocalDatabase } from './local-database.ts';
import { type AnyRow, columnOf, type TableSchema } from './schema.ts';

type Rule = (row: AnyRow, database: LocalDatabase) => void;

const DEEPEST_FOLDER = 3;
const uuid = z.guid();
const count = z.int().check(z.nonnegative());
const filled = z.string().check(z.minLength(1));
const clock = z.string().check(z.regex(/^(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d)?$/));

const documentFields = z.object({
  title: trimmedTextOf(1, 500),
  page_count: integerOf(1, PAGES_PER_UPLOAD_PART),
  storage_path: z.string(),
});

const checkDocument: Rule = (row, { userId }) => {
  const path = checked(documentFields, row).storage_path;
  if (!path.startsWith(`${userId}/`) || path.includes('..')) throw new Error('Invalid document path');
};

const anyMark = z.any();
const pageFields = z.object({
  page_no: z.int().check(z.positive()),
  strokes: listOf(anyMark, 20_000),
  texts: listOf(anyMark, 10_000),
  highlights: listOf(anyMark, 20_000),
});
const markFields = z.object({
  strokes: z.array(StrokeSchema),
  texts: z.array(TextBoxSchema),
  highlights: z.array(PdfHighlightSchema),
});

/** The rules of an `annotations` row, for a writer whose marks have passed their schemas already. */
export const checkAnnotatedPage: Rule = (row, database) => {
  const document = database.find('documents', String(row.document_id));
  if (!document) throw new Failure('documentGone', { message: 'Document not found' });
  if (!mayHavePage(document.page_count, checked(pageFields, row).page_no)) throw new Error('Invalid page_no');
};

const checkAnnotations: Rule = (row, database) => {
  checkAnnotatedPage(row, database);
  checked(markFields, row);
};

const folderFields = z.object({ name: trimmedTextOf(1, 200) });

const checkFolder: Rule = (row, database) => {
  checked(folderFields, row);
  const parents = new Map<unknown, unknown>(
    database.rows('folders').map((folder) => [folder.id, folder.parent_folder_id]),
  );
  parents.set(row.id, row.parent_folder_id);
  // From every folder: a move also takes the folders inside it further down.
  const depths = [...parents.keys()].map((start) => {
    const met = new Set<unknown>();
    for (let id = start; id; id = parents.get(id)) {
      if (met.has(id)) throw new Error('A folder cannot contain itself');
      met.add(id);
    }
    return met.size;
  });
  if (depths.some((depth) => depth > DEEPEST_FOLDER))
    throw new Failure('folderTooDeep', { message: 'Folders can be nested at most 3 levels deep' });
};

const flashcardFields = z.object({
  deck_title: trimmedTextOf(1, 80),
  front: textOf(1, 100_000),
  back: textOf(1, 100_000),
  box: integerOf(1, 5),
  reviews: count,
  lapses: count,
});

const checkFlashcard: Rule = (row, database) => {
  checked(flashcardFields, row);
  const ofAnotherLecture = ' WHERE deck_id = ? AND document_id <> ? AND id <> ? LIMIT 1';
  if (database.rows('flashcards', ofAnotherLecture, [row.deck_id, row.document_id, row.id]).length) {
    throw new Error('Deck belongs to another lecture');
  }
};

const questionFields = z.object({
  question_type: QuestionTypeSchema,
  options: listOf(z.string(), 4),
  stem: filled,
  answer: filled,
});

const checkQuestion: Rule = (row) => checked(questionFields, row);

const meetingFields = z.object({ day_of_week: DayOfWeekSchema, starts_at: clock, ends_at: clock });

const checkMeeting: Rule = (row) => {
  const { starts_at, ends_at } = checked(meetingFields, row);
  if (starts_at >= ends_at) throw new Error('Meeting must end after it starts');
};

const answerFields = z.object({ response: textOf(0, 10_000) });

const checkExamAnswer: Rule = (row, database) => {
  const run = database.find('mock_exam_runs', String(row.run_id));
  const question = database.find('mock_exam_questions', String(row.question_id));
  if (run?.status !== 'in_progress' || question?.mock_exam_id !== run.mock_exam_id) {
    throw new Error('Mock exam run is not active');
  }
  checked(answerFields, row);
};

const rules: Partial<Record<TableName, Rule>> = {
  documents: checkDocument,
  past_papers: checkDocument,
  annotations: checkAnnotations,
  folders: checkFolder,
  flashcards: checkFlashcard,
  generated_questions: checkQuestion,
  mock_exam_questions: checkQuestion,
  course_meetings: checkMeeting,
  section_meetings: checkMeeting,
  mock_exam_answers: checkExamAnswer,
};

/** Checks a complete row that is about to be written, and changes nothing in it. */
export function validateRow(database: LocalDatabase, table: TableSchema, row: AnyRow): void {
  for (const name of Object.keys(row)) columnOf(table, name);
  for (const [name, value] of Object.entries(row)) {
    const isId = name === 'id' || name.endsWith('_id');
    if (isId && value !== null && !uuid.safeParse(value).success) throw new Error(`Invalid ${name}`);
  }
  if (table.columns.has('user_id') && row.user_id !== database.userId)
    throw new Error('Invalid local profile');
  rules[table.name]?.(row, database);
}

/** What is special about writing to one table. */
interface WritingRules {
  /** For a new row, where they aren't given. */
  defaults?(given: AnyRow): AnyRow;
  /** Whether the stored row stays as it is. */
  keepsStored?(stored: AnyRow, given: AnyRow): boolean;
  /** Returns what changes in a checked row. */
  beforeWrite?(row: AnyRow, write: { database: LocalDatabase; given: AnyRow; isInsert: boolean }): AnyRow;
}

const material: WritingRules = {
  // A later attempt that is pending or has failed must not cost the student finished material.
  keepsStored: (stored, { status }) =>
    Boolean(stored.content && stored.status === 'done' && status && status !== 'done'),
  // Material is as old as the marks that it was made from, also those that a wrong clock has dated in the future.
  beforeWrite(row, { database, given }) {
    const sourceTime = given.status === 'done' && requestContext.getStore()?.sourceTime;
    if (!sourceTime) return { updated_at: row.updated_at };
    const { latest } =
      database
        .statement(
          'SELECT max(updated_at) AS latest FROM annotations WHERE document_id = ? AND updated_at > ?',
        )
        .get(row.document_id, new Date().toISOString()) ?? {};
    return { updated_at: latest ?? sourceTime };
  },
};

/** While a file was being imported, the student may have moved or deleted the folder or the course that it is for. */
function existingPlace(database: LocalDatabase, { folder_id, course_id }: AnyRow): AnyRow {
  const folder = database.find('folders', String(folder_id));
  if (folder) return { course_id: folder.course_id };
  return { folder_id: null, course_id: database.find('courses', String(course_id))?.id ?? null };
}

export const writingRules: Partial<Record<TableName, WritingRules>> = {
  document_notes: material,
  document_artifacts: material,
  flashcards: { defaults: ({ document_id }) => ({ deck_id: document_id }) },
  documents: {
    beforeWrite: (row, { database, isInsert }) => (isInsert ? existingPlace(database, row) : {}),
  },
};
