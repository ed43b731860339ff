// An exam's scope is often given as a lecture, or as pages of one. A search for those words finds only its cover.
import { mentionedPages } from '#shared/page-ranges';
import { normalized } from '#shared/plain-words';
import { type AssistantSource, matchAssistantFiles, termFinder, termsOf } from '../sources/index.ts';
import type { ExamTopic } from './exam-scope.ts';
import { plainName } from './names.ts';

const wholeFile =
  /\b(?:chapter|lecture|slides?|notes|unit|week|whole|entire)\b|전체|\d+\s*(?:장|강|주차|단원)/i;

/** The file whose name shares most with the words, if there is one: "the testing chapter" is "Ch.10 - Software Testing". */
function closestName(words: string, files: AssistantSource[]): AssistantSource[] {
  const termsIn = termFinder(termsOf(words));
  const named = files.map((file) => ({ file, found: new Set(termsIn(plainName(file.title))) }));
  const weightOf = (term: string) =>
    Math.log(1 + files.length / named.filter(({ found }) => found.has(term)).length);
  const scored = named
    .map(({ file, found }) => ({ file, score: [...found].reduce((sum, term) => sum + weightOf(term), 0) }))
    .sort((one, other) => other.score - one.score);
  const [best, next] = scored;
  return best?.score && best.score > (next?.score ?? 0) ? [best.file] : [];
}

/** The one file of its course whose pages a topic's quote gives, or else that the topic names as a whole. */
export function assignedPages({ topic, quote, source }: ExamTopic, files: AssistantSource[]) {
  const words = normalized(quote);
  const ranges = mentionedPages(quote);
  const own = files.filter(({ courseId }) => courseId === source.courseId);
  const exact = ranges.length
    ? own.filter(({ title }) => words.includes(normalized(plainName(title))))
    : matchAssistantFiles(topic, own);
  const namesFile = ranges.length > 0 || wholeFile.test(quote);
  const [file, another] = exact.length || !namesFile ? exact : closestName(`${topic} ${quote}`, own);
  if (!file || another) return undefined;
  const isAssigned = (page = 0) =>
    !ranges.length || ranges.some(({ firstPage, lastPage }) => firstPage <= page && page <= lastPage);
  return { file, isAssigned, ranges };
}
