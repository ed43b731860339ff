import { selectStudyModel } from '#contracts/model-selection';
import type { ChatGPTAccountSummary } from '#contracts/settings';
import { mivex, mivexLocal } from './bridge.ts';

let signIn: Promise<ChatGPTAccountSummary[]> | undefined;

/** A sign-in goes on in the browser while the student is on other screens. */
export const runningSignIn = () => signIn;

/** Adds an account, or reconnects the one with this id. */
export function connectAccount(id?: string): Promise<ChatGPTAccountSummary[]> {
  signIn = mivex()
    .connect(id)
    .finally(() => {
      signIn = undefined;
    });
  return signIn;
}

export const cancelSignIn = () => mivex().cancelConnect();
export const loadAccounts = () => mivex().accounts();

/**
 * Ask this before any work that needs a model. Accounts that can't be read are no reason to refuse: the work itself asks
 * for the keychain, and says what is wrong.
 */
export async function isChatGptConnected(): Promise<boolean> {
  const accounts = await loadAccounts().catch(() => undefined);
  return !accounts || accounts.some(({ active, connected }) => active && connected);
}

export const selectAccount = (id: string) => mivex().selectAccount(id);
export const disconnectAccount = (id: string) => mivex().disconnect(id);

/** The active account's models, and the one among them that study material is made with. */
export async function loadModelChoice() {
  const [models, savedId] = await Promise.all([mivex().models(), mivexLocal().getModel()]);
  return { models, chosenId: selectStudyModel(models, savedId) };
}

export const saveModelChoice = (id: string) => mivexLocal().setModel(id);
