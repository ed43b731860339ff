// What the page asks of the services for mock exams, and the records that they return.
import * as z from 'zod/mini';
import { MOCK_EXAM_COUNTS, type QuestionType } from '#core/schemas/questions';
import { integerOf, listOf, refusedAs, trimmedTextOf } from './fields.ts';
import { MAX_PAPERS, questionTypesSchema, SET_DIFFICULTIES, studyLanguageSchema } from './practice.ts';

export const MAX_MOCK_EXAM_SOURCES = 24;
export const MAX_EXAM_TITLE_LENGTH = 200;
export const MAX_RESPONSE_LENGTH = 10_000;

const uniqueIds = (min: number, max: number) =>
  refusedAs(
    'Invalid source selection',
    z.pipe(
      z.pipe(
        z.array(z.string()),
        z.transform((ids) => [...new Set(ids)]),
      ),
      listOf(z.uuid(), max).check(z.minLength(min)),
    ),
  );

const minutes = z.pipe(z.pipe(z.number(), z.transform(Math.floor)), integerOf(5, 240));

export const createMockExamSchema = z.object({
  title: refusedAs('Enter a mock exam title', trimmedTextOf(1, MAX_EXAM_TITLE_LENGTH)),
  documentIds: uniqueIds(1, MAX_MOCK_EXAM_SOURCES),
  paperIds: z.prefault(uniqueIds(0, MAX_PAPERS), []),
  count: z.literal(MOCK_EXAM_COUNTS, 'Choose a supported question count'),
  durationMinutes: refusedAs('Choose a duration between 5 and 240 minutes', minutes),
  difficulty: z.enum(SET_DIFFICULTIES, 'Choose a difficulty'),
  questionTypes: questionTypesSchema('Choose at least one question type'),
  language: studyLanguageSchema,
});

export type MockExamRequest = z.output<typeof createMockExamSchema>;

const id = z.uuid('Invalid mock exam');
const response = z.pipe(
  z.nullish(z.string()),
  z.transform((text) => (text ?? '').slice(0, MAX_RESPONSE_LENGTH)),
);
/** By question id. No exam has more questions than its largest count. */
const responses = z.pipe(
  z.record(z.string(), response),
  z.transform((all) => {
    const first = Object.entries(all).slice(0, Math.max(...MOCK_EXAM_COUNTS));
    return Object.fromEntries(first.filter(([questionId]) => id.safeParse(questionId).success));
  }),
);

export const examSchema = z.object({ examId: id });
export const startSchema = z.object({ examId: id, timed: z.catch(z.boolean(), false) });
export const runSchema = z.object({ runId: id });
export const answerSchema = z.object({ runId: id, questionId: id, response });
export const submissionSchema = z.object({ runId: id, responses: z.prefault(responses, {}) });

export interface MockExamListItem {
  id: string;
  title: string;
  status: string;
  questionCount: number;
  durationMinutes: number;
  createdAt: string;
  sourceTitles: string[];
  latestRun: Pick<
    MockExamRunView,
    'status' | 'timed' | 'submittedAt' | 'correctCount' | 'gradableCount'
  > | null;
}

export interface MockExamQuestionView {
  id: string;
  position: number;
  type: QuestionType;
  stem: string;
  options: string[];
  topic: string | null;
  difficulty: string | null;
  points: number;
  sourceTitle: string | null;
  /** Null once the document was deleted. */
  sourceDocumentId: string | null;
  sourcePage: number | null;
  /** This and the rationale are sent only with the answer key, or once the latest run is submitted. */
  answer?: string;
  rationale?: string | null;
}

export interface MockExamRunView {
  id: string;
  /** "in_progress" or "submitted". */
  status: string;
  timed: boolean;
  durationMinutes: number | null;
  startedAt: string;
  expiresAt: string | null;
  /** In milliseconds, when this was sent: the clock may have been set since the start. */
  timeLeft: number | null;
  submittedAt: string | null;
  correctCount: number | null;
  /** Leaves out the written questions, and blanks that need judgement, until the model has graded them. */
  gradableCount: number | null;
  totalCount: number;
  /** By question id. */
  answers: Record<string, { response: string; correct: boolean | null }>;
}

export interface MockExamView {
  id: string;
  title: string;
  /** "generating", "ready" or "error". */
  status: string;
  questionCount: number;
  durationMinutes: number;
  difficulty: string;
  questionTypes: QuestionType[];
  instructions: string | null;
  error: string | null;
  createdAt: string;
  needsRichContentUpgrade: boolean;
  sources: { id: string; documentId: string | null; title: string; pageCount: number; position: number }[];
  paperTitles: string[];
  questions: MockExamQuestionView[];
  /** The latest. */
  run: MockExamRunView | null;
}
