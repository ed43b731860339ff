import { failureText } from '#contracts/provider-messages';
import * as m from '#messages';
import { text } from '#messages/text';

const noConnection = text(
  'Could not connect. Check your internet connection and try again.',
  '연결하지 못했어요. 인터넷 연결을 확인하고 다시 시도해 주세요.',
);
const unfinished = text(
  'This action could not finish. Try again.',
  '작업을 완료하지 못했어요. 다시 시도해 주세요.',
);

const networkFailure =
  /fetch failed|failed to fetch|network|econnreset|econnrefused|enotfound|socket hang up|timed? ?out/i;

export function describeActionError(error: unknown): string {
  const message = failureText(error);
  return networkFailure.test(message) ? noConnection() : message || unfinished();
}

/** The host's own words for a failed request. */
export function remoteErrorMessage(error: unknown): string {
  return error instanceof Error ? failureText(error) : m.err_generic();
}
