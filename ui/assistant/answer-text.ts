// What an answer's text and citations say about how it is shown.
import type { AssistantAnswerRecord, AssistantCitation } from '#contracts/assistant';
import { outsideLiterals, plainTitle } from '#shared/answer-literals';

const marker = /(?<![ \t])[ \t]*\[ *(\d+(?: *[,–-] *\d+)*) *\](?![(A-Za-z])/g;

/** Whether an address and the word behind it would join if the text from `start` to `end` were removed. */
function joinsAddress(prose: string, start: number, end: number): boolean {
  const before = prose.slice(Math.max(0, start - 500), start).replace(/(?:[ \t]*\[[\d ,–-]+\])+$/, '');
  const rest = prose.slice(end, end + 100).replace(/^(?:[ \t]*\[[\d ,–-]+\])+/, '');
  const endsAddress = /(?<!\]\()(?:https?:\/\/|www\.)[^\s)]*$/i.test(before);
  return endsAddress && !/^(?:\*|[.,;:!?)"'|]*(?:\s|$))/.test(rest);
}

/** With `citationCount`, removes only single numbers that name a citation: "[5, 2, 4]" may be a list. */
export function stripCitationMarkers(markdown: string, citationCount?: number): string {
  const isMarker = (numbers: string) =>
    citationCount === undefined || (Number(numbers) >= 1 && Number(numbers) <= citationCount);
  return outsideLiterals(markdown, (prose) =>
    prose.replace(marker, (whole, numbers, at) =>
      isMarker(numbers) ? (joinsAddress(prose, at, at + whole.length) ? ' ' : '') : whole,
    ),
  );
}

export interface FileListAnswer {
  heading: string;
  sources: AssistantCitation[];
  truncated: boolean;
}

/** The host's list of saved files. An older answer shows only by the form of its text that it is one. */
export function parseFileListAnswer(answer: AssistantAnswerRecord): FileListAnswer | undefined {
  const { text, citations, foundFiles } = answer;
  const [heading = '', ...lines] = text.trim().split(/[\r\n]+/);
  if (foundFiles) return { heading, sources: citations, truncated: foundFiles > citations.length };
  if (!/^(?:\d+ files?|파일 \d+개)$/.test(heading)) return undefined;
  const truncated = lines.at(-1) === '…';
  const files = truncated ? lines.slice(0, -1) : lines;
  // An older answer has the brackets of a title still in it.
  const isListed = ({ sourceId, title }: AssistantCitation, index: number) =>
    /^(?:document|local):/.test(sourceId) &&
    plainTitle(files[index] ?? '') === plainTitle(`- ${title} [${index + 1}]`);
  const isList = citations.length > 0 && citations.length === files.length && citations.every(isListed);
  return isList ? { heading, sources: citations, truncated } : undefined;
}

interface SourceGroup {
  source: AssistantCitation;
  pages: number[];
}

export function groupSources(citations: AssistantCitation[]): SourceGroup[] {
  const groups = new Map<string, SourceGroup>();
  for (const { page, ...source } of citations) {
    const group: SourceGroup = groups.get(source.sourceId) ?? { source, pages: [] };
    if (page && !group.pages.includes(page)) group.pages.push(page);
    groups.set(source.sourceId, group);
  }
  return [...groups.values()];
}

/** Whether the page buttons in the text already lead to all that it cites. */
export function isPageOnly({ text, citations }: AssistantAnswerRecord, documentId: string): boolean {
  const linked = Array.from(text.matchAll(/\]\(slide:(\d+)\)/g), ([, page]) => Number(page));
  const isLinked = ({ sourceId, page }: AssistantCitation) =>
    sourceId === `document:${documentId}` && (!page || linked.includes(page));
  return linked.length > 0 && citations.every(isLinked);
}
