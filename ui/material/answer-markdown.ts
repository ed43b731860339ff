import type { QuestionType } from '#core/schemas/questions';
import { findSpans } from '../markdown/index.ts';

/** Whether an answer is one formula or one piece of code, marks and all. Any other was typed as it is. */
export function isFormulaOrCode(text: string): boolean {
  const answer = text.trim();
  const [span] = findSpans(answer);
  const isFormula = span?.kind === 'math' && span.start === 0 && span.end === answer.length;
  return isFormula || /^(`+)(?!`)[^\n]*[^`]\1$/.test(answer);
}

/** Text in which Markdown finds no mark. */
const plainMarkdown = (text: string) =>
  text.replace(/[^\p{L}\p{M}\p{N}\s]/gu, (sign) => `&#x${sign.codePointAt(0)?.toString(16)};`);

/** An answer as Markdown. Nothing may swallow the signs of a typed one, such as `2*n*m`, `+` or `<p>`. */
export const answerMarkdown = (type: QuestionType, answer: string) =>
  type === 'fill_blank' && !isFormulaOrCode(answer) ? plainMarkdown(answer) : answer;

/** An option within a text, where a tag such as `<br>` would no longer stand alone. */
export const optionMarkdown = (option: string) =>
  /^(?:<[^<>]*>\s*|&#?\w+;)+$/.test(option.trim()) ? plainMarkdown(option) : option;
