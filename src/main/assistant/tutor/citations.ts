import type { AssistantAnswerRecord, AssistantCitation } from '#contracts/assistant';
import { outsideLiterals } from '#shared/answer-literals';
import {
  CitationValidationError,
  citationMarker,
  citedHandles,
  formatAssistantCitations,
  singleReferences,
} from '../citations/index.ts';
import { documentSourceId } from '../sources/index.ts';
import type { EvidenceItem } from './sources.ts';

/** Items are only added or replaced in place, so a handle keeps its meaning through the turn. */
export const handleAt = (index: number) => `e${index + 1}`;

/** The first item cited from a page of the open file is shown as a link to that page, any other as a number. */
export function tutorAnswer(
  text: string,
  items: readonly EvidenceItem[],
  documentId: string,
): AssistantAnswerRecord {
  if (/mivex:\/\/|\[\[(?:record|page):/.test(text)) {
    throw new CitationValidationError('Use only the supplied evidence references.');
  }
  const evidence = new Map<string, AssistantCitation>();
  const pages = new Map<string, AssistantCitation>();
  const pageReferences = new Map<string, string>();
  for (const handle of citedHandles(text)) {
    const item = items.find((_, index) => handleAt(index) === handle);
    if (!item) throw new CitationValidationError('The answer cited evidence that was not read.');
    const { sourceId, title, page, excerpt, url } = item;
    const citation = { sourceId, title, page, excerpt, url };
    evidence.set(handle, citation);
    if (sourceId !== documentSourceId(documentId) || !page || pages.has(String(page))) continue;
    pages.set(String(page), citation);
    pageReferences.set(handle, `[[page:${page}]]`);
  }
  const withPages = outsideLiterals(singleReferences(text), (prose) =>
    prose.replace(citationMarker, (marker, handle) => pageReferences.get(handle) ?? marker),
  );
  const citations = [...evidence.values()];
  return {
    text: formatAssistantCitations(withPages, citations, { evidence, page: pages }),
    citations,
    lastSyncedAt: null,
  };
}
