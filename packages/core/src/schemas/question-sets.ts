// Each set has a flat format that the model is given, and a stricter check of its answer.
// The model reads the descriptions, and on its second attempt the messages of the checks too.
import * as z from 'zod/mini';
import { markdownUrls } from '../markdown-urls.ts';
import {
  DifficultySchema,
  MockExamQuestionSchema,
  QUESTION_TYPES,
  QuestionSchema,
  type QuestionType,
} from './questions.ts';

type Types = readonly QuestionType[];
type Report = (message: string, ...path: (string | number)[]) => void;

const NOT_REQUESTED = 'Question type was not requested';

const allowedTypes = (selected: Types) => (selected.length ? selected : QUESTION_TYPES);
const described = (description: string) => z.string().check(z.describe(description));

const rules = <Value>(check: (value: Value, report: Report) => void) =>
  z.superRefine<Value>((value, context) =>
    check(value, (message, ...path) => context.addIssue({ code: 'custom', message, path })),
  );

function reportMissingTypes(questions: { type: QuestionType }[], selected: Types, report: Report) {
  for (const type of selected) {
    if (!questions.some((question) => question.type === type))
      report(`Selected question type is missing: ${type}`);
  }
}

export function questionGenerationSchema(count: number, types: Types = []) {
  const question = z.object({
    stem: described('The full question text. Use this exact field name.'),
    type: z.enum(allowedTypes(types)),
    options: z.array(z.string()).check(z.maxLength(4)),
    // Before the answer, so that the model has solved the question when it gives the key.
    rationale: described('The verified solution with a lecture slide citation.'),
    answer: described('The final key, consistent with the rationale and choices.'),
    topic: z.string(),
    difficulty: DifficultySchema,
  });
  return z.object({ questions: z.array(question).check(z.length(count)) });
}

function citesLecture(rationale: string, pageCount: number): boolean {
  const citations = markdownUrls(rationale).filter((url) => /^slide:/i.test(url));
  const isPage = (citation: string) => Number(/^slide:([1-9]\d*)$/.exec(citation)?.[1]) <= pageCount;
  return citations.length > 0 && citations.every(isPage);
}

export function questionSetSchema(count: number, pageCount: number, types: Types = []) {
  const questions = z.array(QuestionSchema).check(
    z.length(count),
    rules((questions, report) => {
      if (questions.some(({ type }) => !allowedTypes(types).includes(type))) report(NOT_REQUESTED);
      reportMissingTypes(questions, types, report);
      for (const [index, { type, stem, options, rationale = '' }] of questions.entries()) {
        if (!stem.trim() || (type === 'fill_blank' && stem.match(/_{5,}/g)?.length !== 1)) {
          report('Write a nonempty stem with exactly one _____ marker for a fill question', index, 'stem');
        }
        if (new Set(options.map((option) => option.trim()).filter(Boolean)).size !== options.length) {
          report('Write distinct nonempty choices', index, 'options');
        }
        if (!citesLecture(rationale, pageCount)) {
          report(`Cite a physical lecture page in 1–${pageCount} as [slide N](slide:N)`, index, 'rationale');
        }
      }
    }),
  );
  return z.object({ questions });
}

export function mockExamGenerationSchema(count: number, types: Types = []) {
  const option = described(
    'Answer option in inline GitHub-flavored Markdown only, with math in LaTeX and short code in inline code spans. Put fenced code in the stem.',
  );
  const { sourceNumber, sourcePage, points } = MockExamQuestionSchema.shape;
  const question = z.object({
    stem: described(
      'Question stem in GitHub-flavored Markdown. Put all math in LaTeX and all code in code spans or language-tagged fences.',
    ),
    type: z.enum(allowedTypes(types)),
    options: z.array(option).check(z.maxLength(4)),
    answer: described(
      'Reference answer in GitHub-flavored Markdown with semantic math/code. For a choice question only the letter; for a fill-in question plain text, exactly as a student types it.',
    ),
    topic: z.string(),
    difficulty: DifficultySchema,
    rationale: described('Teaching rationale in GitHub-flavored Markdown with semantic math/code.'),
    sourceNumber,
    sourcePage,
    points,
  });
  return z.object({
    instructions: described('Brief exam instructions in GitHub-flavored Markdown, with math in LaTeX.'),
    questions: z.array(question).check(z.length(count)),
  });
}

/** `pageCounts` are those of the exam's lectures, in their order. */
export function mockExamSetSchema(count: number, types: Types, pageCounts: readonly number[]) {
  const questions = z.array(MockExamQuestionSchema).check(
    z.length(count),
    rules((questions, report) => {
      for (const [index, { type, sourceNumber, sourcePage }] of questions.entries()) {
        if (!allowedTypes(types).includes(type)) report(NOT_REQUESTED, index, 'type');
        if (sourcePage > (pageCounts[sourceNumber - 1] ?? 0)) {
          report('Question cites a source page that does not exist', index, 'sourcePage');
        }
      }
      reportMissingTypes(questions, types, report);
      if (count < pageCounts.length) return;
      for (let source = 1; source <= pageCounts.length; source++) {
        if (!questions.some(({ sourceNumber }) => sourceNumber === source))
          report(`Lecture source is missing: ${source}`);
      }
    }),
  );
  return z.object({ instructions: z.string().check(z.trim(), z.minLength(1)), questions });
}
