import type { PracticeQuestion } from '../../data/study-records.ts';
import { answerMarkdown, letterAt, questionTypeLabels } from '../../material/index.ts';

/** Code must begin a line of its own. */
const after = (text: string) => (/^(?:```|~~~)/.test(text) ? `\n\n${text}` : ` ${text}`);

function questionText(question: PracticeQuestion, index: number): string {
  const { stem, options, type, topic, difficulty, answer, rationale } = question;
  return [
    `## ${index + 1}.${after(stem)}`,
    options.map((option, position) => `- **${letterAt(position)}.** ${option}`).join('\n'),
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
