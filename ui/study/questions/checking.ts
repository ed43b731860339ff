import * as z from 'zod/mini';
import { singleSpaced } from '#shared/plain-words';
import type { ChoiceState } from '../../kit/Choice.tsx';

const answerSchema = z.object({
  choiceIndex: z.optional(z.number()),
  response: z.optional(z.string()),
  /** Null when the stored answer names none of the options. */
  correct: z.nullable(z.boolean()),
});

const draftSchema = z.object({
  response: z.string(),
  /** The student sees the reference answer of a written question or a blank, and judges their own next. */
  showReference: z.boolean(),
});

/** What the student has done with a set. Answers and drafts are by question id. */
export const practiceSchema = z.object({
  answers: z.record(z.string(), answerSchema),
  drafts: z.record(z.string(), draftSchema),
  index: z.number(),
});

export type QuestionAnswer = z.infer<typeof answerSchema>;
export type QuestionDraft = z.infer<typeof draftSchema>;
export type Practice = z.infer<typeof practiceSchema>;

const MIN_OVERLAP = 0.75;
const MIN_LEAD = 0.15;

const normalize = (text: string) => singleSpaced(text).toLowerCase();

const rightHandSide = (text: string) =>
  text
    .slice(text.lastIndexOf('=') + 1)
    .toLowerCase()
    .replace(/\\left|\\right|[\s$`*_{}()[\].,;:]/g, '');

function byRightHandSide(options: string[], answer: string): number {
  if (!answer.includes('=')) return -1;
  const isSame = (option: string) => option.includes('=') && rightHandSide(option) === rightHandSide(answer);
  return options.filter(isSame).length === 1 ? options.findIndex(isSame) : -1;
}

const wordsOf = (text: string) =>
  new Set(
    text
      .toLowerCase()
      .replace(/\\[a-z]+/g, ' ')
      .match(/[a-z0-9]+/g),
  );

function overlap(one: Set<string>, other: Set<string>): number {
  const either = new Set([...one, ...other]).size;
  return either && (one.size + other.size - either) / either;
}

function byWords(options: string[], answer: string): number {
  const scores = options.map((option) => overlap(wordsOf(option), wordsOf(answer)));
  const [best = 0, next = 0] = scores.toSorted((one, other) => other - one);
  return best >= MIN_OVERLAP && best - next >= MIN_LEAD ? scores.indexOf(best) : -1;
}

/** The position of the option that a stored answer names, or -1. Older sets hold its text instead of its letter. */
export function matchAnswerToOption(options: string[], storedAnswer: string): number {
  const answer = normalize(storedAnswer);
  if (!answer) return -1;
  if (/^[a-d]$/.test(answer)) return options.findIndex((_, position) => 'abcd'[position] === answer);
  const byText = options
    .map(normalize)
    .findIndex((option) => option === answer || option.replace(/^[a-d][).:-]\s*/, '') === answer);
  return [byText, byRightHandSide(options, answer), byWords(options, answer)].find((at) => at >= 0) ?? -1;
}

/** A question is checked the moment that an option is chosen. */
export function choiceState(position: number, chosen: number | undefined, right: number): ChoiceState {
  if (chosen === undefined) return 'idle';
  if (position !== chosen) return position === right ? 'reveal' : 'dim';
  if (right < 0) return 'chosen';
  return position === right ? 'correct' : 'incorrect';
}
