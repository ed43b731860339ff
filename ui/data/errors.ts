import { explain } from '#contracts/failures';
import { text } from '#messages/text';

const unfinished = text(
  'This action could not finish. Try again.',
  '작업을 완료하지 못했어요. 다시 시도해 주세요.',
);

/** Why an action failed, for any screen. */
export function describeActionError(error: unknown, fallback = unfinished()): string {
  return explain(error) ?? ((error instanceof Error && error.message) || fallback);
}
