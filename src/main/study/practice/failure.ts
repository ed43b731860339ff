import { toUserMessage } from '#contracts/provider-messages';
import type { ServiceFailure } from '#contracts/services';

/** The student reads a provider's message or the fallback. What a fallback hides goes to the log. */
export function failure(cause: unknown, fallback: string): ServiceFailure {
  const error = toUserMessage(cause, fallback);
  const wasCancelled = cause instanceof Error && cause.name === 'AbortError';
  if (error === fallback && !wasCancelled) console.error(fallback, cause);
  return { error };
}
