import type { QuestionType } from '#core/schemas/questions';
import { withPlainSigns } from './plain-words.ts';

/** A fill-in answer for comparison. Models write signs that no keyboard has, and Korean may leave its spaces out. */
export const asTyped = (text: string) =>
  withPlainSigns(
    text
      .replace(/[⁰¹²³⁴-⁹⁺⁻ⁿ]+/g, '^$&')
      .replace(/[₀-₉₊₋]+/g, '_$&')
      .normalize('NFKC'),
  )
    .replace(/(?<=\d),(?=\d{3}(?!\d))/g, '')
    .replace(/\s/g, '')
    .toLocaleLowerCase();

const withoutIndex = (typed: string) => typed.replace(/_(?=\d)/g, '');

/** "m/s^2" and "H_2O" are typed without these signs, but 2^10 isn't 210, nor x^-1 x-1. */
const onOneLine = (typed: string) => withoutIndex(typed.replace(/(?<!\d)\^(?=\d|[+-](?!\d))/g, ''));

/** Whether a fill-in answer is the key's. Both are as `asTyped` gives them; either may be written more exactly. */
export const isSameTyped = (response: string, key: string) =>
  response === onOneLine(key) || onOneLine(response) === key || withoutIndex(response) === withoutIndex(key);

/** Answers are written as Markdown, with math, code and prices in marks that a student wouldn't type. */
function withoutMarks(text: string): string {
  const [, ...inside] = /^(?:\$(.+)\$|\\\((.+)\\\)|`(.+)`|\$([^$]+))$/.exec(text) ?? [];
  return inside.find(Boolean) ?? text;
}

/** Null for a written answer, which only the model can grade. */
export function gradeMockExamAnswer(type: QuestionType, response: string, answer: string): boolean | null {
  switch (type) {
    case 'free_response':
      return null;
    case 'multiple_choice':
    case 'true_false':
      return response.trim().toUpperCase() === answer.trim().toUpperCase();
    case 'fill_blank': {
      const readings = (text: string) => [asTyped(text), withoutMarks(asTyped(text))];
      return readings(response).some((given) => readings(answer).some((key) => isSameTyped(given, key)));
    }
    default:
      return type satisfies never;
  }
}
