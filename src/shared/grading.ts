import type { QuestionType } from '#core/schemas/questions';
import { singleSpaced } from './plain-words.ts';

const plain = (text: string) => singleSpaced(text).toLocaleLowerCase();

/** Answers are written as Markdown, with math and code in marks that a student wouldn't type. */
function withoutMarks(text: string): string {
  const [, ...inside] = /^(?:\$(.+)\$|\\\((.+)\\\)|`(.+)`)$/.exec(text) ?? [];
  return inside.find(Boolean)?.trim() ?? text;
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
      const readings = (text: string) => [plain(text), withoutMarks(plain(text))];
      return readings(response).some((reading) => readings(answer).includes(reading));
    }
    default:
      return type satisfies never;
  }
}
