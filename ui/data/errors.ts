import { explain } from '#contracts/failures';
import { failureText } from '#contracts/provider-messages';
import * as m from '#messages';
import { text } from '#messages/text';

const unfinished = text(
  'This action could not finish. Try again.',
  '작업을 완료하지 못했어요. 다시 시도해 주세요.',
);

/** Why an action failed, for any screen. */
export function describeActionError(error: unknown): string {
  return explain(error) ?? (failureText(error) || unfinished());
}

/** The host's own words for a failed request. */
export function remoteErrorMessage(error: unknown): string {
  return explain(error) ?? (error instanceof Error ? failureText(error) : m.err_generic());
}
