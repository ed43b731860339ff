import type { PracticeQuestion } from '../../data/study-records.ts';
import { answerMarkdown, letterAt, optionMarkdown, questionTypeLabels } from '../../material/index.ts';

/** Code, lists, quotes and tables must begin a line of their own; "- 5 V" is a value. */
const after = (text: string) =>
  /^\s*(?:```|~~~|(?:[-*+] |[>|]|\d+[.)] )[^\n]*\n)/.test(text) ? `\n\n${text}` : ` ${text}`;

/** Indented, so that it stays in its place of the list. */
const listed = (option: string, position: number) =>
  `- **${letterAt(position)}.**${after(optionMarkdown(option))}`.replaceAll('\n', '\n  ');

function questionText(question: PracticeQuestion, index: number): string {
  const { stem, options, type, topic, difficulty, answer, rationale } = question;
  return [
    `## ${index + 1}.${after(stem)}`,
    options.map(listed).join('\n'),
    `**Type:** ${questionTypeLabels[type]()}`,
    topic && `**Topic:** ${topic}`,
    difficulty && `**Difficulty:** ${difficulty}`,
    `**Answer:**${after(answerMarkdown(type, answer))}`,
    rationale && `**Explanation:**${after(rationale)}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The whole set with its answers, as Markdown. */
export const exportText = (questions: PracticeQuestion[]) => questions.map(questionText).join('\n\n---\n\n');
