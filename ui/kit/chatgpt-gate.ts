import { codeOf, Failure, type FailureCode } from '#contracts/failures';
import * as common from '#messages/common';
import { isChatGptConnected } from '../data/chatgpt.ts';
import { describeActionError } from '../data/errors.ts';
import { announce } from '../data/events.ts';
import { toast } from './toast.tsx';

export const openChatGptSettings = () => announce('desktop:chatgpt-settings');

const mendedInSettings: (FailureCode | undefined)[] = [
  'questionNeedsChatGpt',
  'modelNotConnected',
  'modelSignedOut',
  'modelExpired',
  'connectionLocked',
];

/** Whether ChatGPT's settings are the way on from a failure. */
export const needsChatGptSettings = (failure: unknown) => mendedInSettings.includes(codeOf(failure));

/** Call this before any work with study material. Without an account it tells the student so, with the way there. */
export async function hasChatGpt(
  missing: 'modelNotConnected' | 'gradingNeedsChatGpt' = 'modelNotConnected',
): Promise<boolean> {
  if (await isChatGptConnected()) return true;
  toast.error(describeActionError(new Failure(missing)), {
    action: { label: common.openSettings(), onClick: openChatGptSettings },
  });
  return false;
}
