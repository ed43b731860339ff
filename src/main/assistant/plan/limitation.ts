import type { AssistantAnswerRecord } from '#contracts/assistant';
import { outsideLiterals } from '#shared/answer-literals';
import { CitationValidationError, formatAssistantCitations, numberMarker } from '../citations/index.ts';

/** An answer that rests on no evidence. */
export const assistantLimitation = (text: string): AssistantAnswerRecord => ({
  text,
  citations: [],
  lastSyncedAt: null,
  assistantEvidence: 'unavailable',
});

/**
 * A limitation in a model's words, or in ours if it wrote none or referred to a source. With `supplied`, all that
 * the model was given, also if it wrote an address that stands nowhere in it.
 */
export function uncitedAssistantLimitation(
  written: string,
  fallback: string,
  supplied?: unknown,
): AssistantAnswerRecord {
  const withoutMarkers = outsideLiterals(written, (prose) => prose.replace(numberMarker, ''));
  try {
    return assistantLimitation(formatAssistantCitations(withoutMarkers, [], {}, supplied) || fallback);
  } catch (error) {
    if (error instanceof CitationValidationError) return assistantLimitation(fallback);
    throw error;
  }
}
