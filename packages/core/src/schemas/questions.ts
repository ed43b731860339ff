import * as z from 'zod/mini';

export const QUESTION_TYPES = ['multiple_choice', 'true_false', 'free_response', 'fill_blank'] as const;
export const DEFAULT_QUESTION_COUNT = 10;
export const MOCK_EXAM_COUNTS = [10, 20, 30] as const;

export const QuestionTypeSchema = z.enum(QUESTION_TYPES);
export const DifficultySchema = z.enum(['easy', 'medium', 'hard']);

const filled = z.string().check(z.trim(), z.minLength(1));
const optionsOf = (count: number) => z.array(z.string()).check(z.length(count));
const common = {
  stem: z.string(),
  topic: z.string(),
  difficulty: DifficultySchema,
  rationale: z.optional(z.string()),
};

/** A practice question. */
export const QuestionSchema = z.discriminatedUnion('type', [
  z.object({
    ...common,
    type: z.literal('multiple_choice'),
    options: optionsOf(4),
    answer: z.enum(['A', 'B', 'C', 'D']),
  }),
  z.object({ ...common, type: z.literal('true_false'), options: optionsOf(2), answer: z.enum(['A', 'B']) }),
  z.object({
    ...common,
    type: z.enum(['free_response', 'fill_blank']),
    options: optionsOf(0),
    answer: filled,
  }),
]);

export const QuestionSetSchema = z.object({ questions: z.array(QuestionSchema) });

const choices = {
  multiple_choice: {
    letters: ['A', 'B', 'C', 'D'],
    wrongCount: 'Expected four options',
    wrongAnswer: 'Expected answer A-D',
  },
  true_false: { letters: ['A', 'B'], wrongCount: 'Expected two options', wrongAnswer: 'Expected answer A-B' },
};

export const MockExamQuestionSchema = z
  .object({
    stem: filled,
    type: QuestionTypeSchema,
    options: z.array(filled),
    answer: filled,
    topic: filled,
    difficulty: DifficultySchema,
    rationale: filled,
    /** The lecture's position among the exam's sources, from 1. */
    sourceNumber: z.int().check(z.gte(1)),
    sourcePage: z.int().check(z.gte(1)),
    points: z.int().check(z.gte(1), z.lte(100)),
  })
  .check(
    z.superRefine(({ type, options, answer }, context) => {
      const fault = (field: string, message: string) =>
        context.addIssue({ code: 'custom', path: [field], message });
      if (type === 'free_response' || type === 'fill_blank') {
        if (options.length) fault('options', 'Expected no options');
        return;
      }
      const { letters, wrongCount, wrongAnswer } = choices[type];
      const different = new Set(options.map((option) => option.toLowerCase()));
      if (options.length !== letters.length) fault('options', wrongCount);
      if (!letters.includes(answer)) fault('answer', wrongAnswer);
      if (different.size !== letters.length) fault('options', 'Expected unique options');
    }),
  );

export type QuestionType = z.infer<typeof QuestionTypeSchema>;
export type Question = z.infer<typeof QuestionSchema>;
export type MockExamQuestion = z.infer<typeof MockExamQuestionSchema>;
