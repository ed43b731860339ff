import type { PracticeQuestion } from '../../data/study-records.ts';
import { answerMarkdown, letterAt, questionTypeLabels } from '../../material/index.ts';

function questionText(question: PracticeQuestion, index: number): string {
  const { stem, options, type, topic, difficulty, answer, rationale } = question;
  return [
    `## ${index + 1}. ${stem}`,
    options.map((option, position) => `- **${letterAt(position)}.** ${option}`).join('\n'),
    `**Type:** ${questionTypeLabels[type]()}`,
    topic && `**Topic:** ${topic}`,
    difficulty && `**Difficulty:** ${difficulty}`,
    `**Answer:** ${answerMarkdown(type, answer)}`,
    rationale && `**Explanation:** ${rationale}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The whole set with its answers, as Markdown. */
export const exportText = (questions: PracticeQuestion[]) => questions.map(questionText).join('\n\n---\n\n');
