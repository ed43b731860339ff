import type { QuestionType } from '#core/schemas/questions';
import { renderCode } from '#shared/rich-content';

export const holdsFormulaOrCode = (text: string) => /[$`]|\\[([]/.test(text);

/**
 * An answer as Markdown. That of a fill-in question is compared letter by letter, so nothing may swallow the signs
 * of `2*n*m`, `__init__` or `<p>`. Older ones may hold a formula or code of their own.
 */
export const answerMarkdown = (type: QuestionType, answer: string) =>
  type === 'fill_blank' && /[*<>#&]|__|^(?:[-+]|\d+[.)])\s/.test(answer) && !holdsFormulaOrCode(answer)
    ? renderCode(answer)
    : answer;
