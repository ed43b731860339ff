import type { QuestionType } from '#core/schemas/questions';
import { withPlainSigns } from './plain-words.ts';

/** A fill-in answer for comparison. Models write signs that no keyboard has, and Korean may leave its spaces out. */
export const asTyped = (text: string) =>
  withPlainSigns(text.replace(/[⁰¹²³⁴-⁹⁺⁻ⁿ]+/g, '^$&').normalize('NFKC'))
    .replace(/(?<=\d),(?=\d{3}(?!\d))/g, '')
    .replace(/\s/g, '')
    // "m/s2" and "Na+" are typed without it, but 2^10 isn't 210, nor x^-1 x-1.
    .replace(/(?<!\d)\^(?=\d|[+-](?!\d))/g, '')
    .toLocaleLowerCase();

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
      return readings(response).some((reading) => readings(answer).includes(reading));
    }
    default:
      return type satisfies never;
  }
}
