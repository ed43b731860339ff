import { Failure } from '#contracts/failures';
import * as common from '#messages/common';
import { loadAccounts } from '../data/chatgpt.ts';
import { describeActionError } from '../data/errors.ts';
import { announce } from '../data/events.ts';
import { toast } from './toast.tsx';

/**
 * Call this before any work that needs a model. Without an account it tells the student so, with the way there. Accounts
 * that can't be read are no reason: the work itself asks for the keychain, and says what is wrong.
 */
export async function hasChatGpt(): Promise<boolean> {
  const accounts = await loadAccounts().catch(() => undefined);
  if (!accounts || accounts.some(({ active, connected }) => active && connected)) return true;
  toast.error(describeActionError(new Failure('modelNotConnected')), {
    action: { label: common.openSettings(), onClick: () => announce('desktop:chatgpt-settings') },
  });
  return false;
}
