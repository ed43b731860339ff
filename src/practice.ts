// What the page asks of the services for flashcards and practice questions.
import * as z from 'zod/mini';
import { DEFAULT_QUESTION_COUNT, QUESTION_TYPES, type QuestionType } from '#core/schemas/questions';
import { listOf, localeSchema, refusedAs, textOf, trimmedTextOf } from './fields.ts';

export const DECK_SIZES = [15, 25, 40] as const;
export const MAX_DECK_TITLE_LENGTH = 80;
export const SET_DIFFICULTIES = ['mixed', 'easy', 'medium', 'hard'] as const;
/** For one set of questions or one exam. */
export const MAX_PAPERS = 5;
export const MAX_PAPER_PAGES = 40;

const MAX_PAGES = 110;
const MAX_TOPICS = 5;
const MAX_TOPIC_LENGTH = 80;
const MAX_QUESTION_COUNT = 20;

export type DeckSize = (typeof DECK_SIZES)[number];
export type SetDifficulty = (typeof SET_DIFFICULTIES)[number];

const isQuestionType = (type: unknown): type is QuestionType =>
  QUESTION_TYPES.some((known) => known === type);

/** In the student's order, without repeats and without types that we don't know. */
export const questionTypesSchema = (refusal: string) =>
  z
    .pipe(
      z.array(z.unknown(), refusal),
      z.transform((types) => [...new Set(types)].filter(isQuestionType)),
    )
    .check(z.minLength(1, refusal));

/** When it is missing, the language of the request is used. */
export const studyLanguageSchema = z.catch(z.optional(localeSchema), undefined);

const pagePaths = (refusal: string) =>
  z.array(z.string(), refusal).check(z.minLength(1, refusal), z.maxLength(MAX_PAGES, 'Too many pages'));

const incompleteDeck =
  'documentId, deckId, a deck title, a supported deck size, and at least one page image are required';

export const flashcardDeckRequestSchema = z.object({
  documentId: refusedAs(incompleteDeck, textOf(1, 100)),
  deckId: z.uuid(incompleteDeck),
  deckTitle: refusedAs(incompleteDeck, trimmedTextOf(1, MAX_DECK_TITLE_LENGTH)),
  imagePaths: pagePaths(incompleteDeck),
  targetCount: z.literal(DECK_SIZES, incompleteDeck),
});

export type FlashcardDeckRequest = z.output<typeof flashcardDeckRequestSchema>;

export interface GeneratedFlashcard {
  id: string;
  front: string;
  back: string;
  hint: string | null;
  topic: string | null;
  sourcePage: number | null;
}

const incompleteSet = 'documentId and at least one page image are required';

const topicsSchema = z.pipe(
  z.array(z.string()),
  z.transform((topics) =>
    topics
      .map((topic) => topic.trim().slice(0, MAX_TOPIC_LENGTH))
      .filter(Boolean)
      .slice(0, MAX_TOPICS),
  ),
);

const countSchema = z.pipe(
  refusedAs('Invalid question count', z.number().check(z.gte(1))),
  z.transform((count) => Math.min(Math.floor(count), MAX_QUESTION_COUNT)),
);

const paperIdsSchema = z.pipe(
  z.array(z.string()),
  z.transform((ids) => ids.filter(Boolean)),
);

export const practiceQuestionRequestSchema = z
  .object({
    documentId: refusedAs(incompleteSet, textOf(1, 100)),
    imagePaths: pagePaths(incompleteSet),
    paperIds: z.prefault(paperIdsSchema.check(z.maxLength(MAX_PAPERS, 'Too many papers')), []),
    paperImagePaths: z.prefault(refusedAs('Too many paper pages', listOf(z.string(), MAX_PAPER_PAGES)), []),
    topics: z.prefault(topicsSchema, []),
    count: z.prefault(countSchema, DEFAULT_QUESTION_COUNT),
    questionTypes: z.prefault(questionTypesSchema('At least one question type is required'), [
      'multiple_choice',
    ]),
    difficulty: z.optional(z.string()),
    language: studyLanguageSchema,
  })
  .check(
    z.refine(
      ({ paperIds, paperImagePaths }) => paperIds.length > 0 === paperImagePaths.length > 0,
      'paperIds and paperImagePaths must come together',
    ),
    z.refine(
      ({ questionTypes, count }) => questionTypes.length <= count,
      'Question count must cover every type',
    ),
  );

export type PracticeQuestionRequest = z.output<typeof practiceQuestionRequestSchema>;
