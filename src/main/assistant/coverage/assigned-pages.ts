// An exam's scope is often given as a lecture, or as pages of one. A search for those words finds only its cover.
import { mentionedPages } from '#shared/page-ranges';
import { normalized } from '#shared/plain-words';
import { type AssistantSource, matchAssistantFiles } from '../sources/index.ts';
import type { ExamTopic } from './exam-scope.ts';
import { plainName } from './names.ts';

/** The one file of its course whose pages a topic's quote gives, or else that the topic names as a whole. */
export function assignedPages({ topic, quote, source }: ExamTopic, files: AssistantSource[]) {
  const words = normalized(quote);
  const ranges = mentionedPages(quote);
  const own = files.filter(({ courseId }) => courseId === source.courseId);
  const [file, another] = ranges.length
    ? own.filter(({ title }) => words.includes(normalized(plainName(title))))
    : matchAssistantFiles(topic, own);
  if (!file || another) return undefined;
  const isAssigned = (page = 0) =>
    !ranges.length || ranges.some(({ firstPage, lastPage }) => firstPage <= page && page <= lastPage);
  return { file, isAssigned };
}
