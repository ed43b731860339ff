import type { AssistantAnswerRecord } from '#contracts/assistant';
import { outsideLiterals } from '#shared/answer-literals';
import { CitationValidationError, formatAssistantCitations } from '../citations/index.ts';

/** An answer that rests on no evidence. */
export const assistantLimitation = (text: string): AssistantAnswerRecord => ({
  text,
  citations: [],
  lastSyncedAt: null,
  assistantEvidence: 'unavailable',
});

/** A limitation in the planner's words, or in ours if it wrote none or referred to a source. */
export function uncitedAssistantLimitation(written: string, fallback: string): AssistantAnswerRecord {
  const withoutMarkers = outsideLiterals(written, (prose) => prose.replace(/\[\d+\](?!\()/g, ''));
  try {
    return assistantLimitation(formatAssistantCitations(withoutMarkers, [], {}) || fallback);
  } catch (error) {
    if (error instanceof CitationValidationError) return assistantLimitation(fallback);
    throw error;
  }
}

/** For a title in a line of an answer, where brackets would read as a source marker or a link. */
export const plainTitle = (title: string) => title.replace(/[[\]\r\n]/g, ' ');
