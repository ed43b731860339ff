import { Failure } from '#contracts/failures';
import { type ChatGPTAuth, listModels, modelPreference } from '../chatgpt/index.ts';
import type { Host } from '../host.ts';
import type { Handlers } from './handlers.ts';

type Parts = Pick<Host, 'chatGPT' | 'database' | 'requests'> & {
  window: Pick<Host['window'], 'send'>;
  sync: Pick<Host['sync'], 'accountChanged'>;
};

export function chatGPTHandlers({ chatGPT, database, requests, window, sync }: Parts) {
  const accounts = () => chatGPT.authService().vault.accounts();
  const unlocked = () => chatGPT.unlock().then(() => chatGPT.authService());

  /** Ends all work of the previous account, and has the page load again what depends on the account. */
  async function changeAccount<Result>(change: (auth: ChatGPTAuth) => Result): Promise<Awaited<Result>> {
    await chatGPT.prepareSignIn();
    requests.cancelAccountWork();
    const result = await change(chatGPT.authService());
    window.send('drelo:changed');
    sync.accountChanged();
    return result;
  }

  return {
    'auth:accounts': () => unlocked().then(accounts),
    'auth:connect': (id) => changeAccount((auth) => auth.connect(id)).then(accounts),
    'auth:cancel': () => chatGPT.started?.cancel(),
    'auth:select': (id) => changeAccount((auth) => auth.select(id)).then(accounts),
    async 'auth:disconnect'(id) {
      const revoked = await changeAccount((auth) => auth.disconnect(id));
      return { accounts: accounts(), revoked };
    },
    'auth:models': () => unlocked().then((auth) => listModels(auth, { refresh: true })),
    async 'local:model'() {
      const { activeId } = (await unlocked()).vault.state;
      return (activeId && database.preference(modelPreference(activeId))) || null;
    },
    async 'local:set-model'(modelId) {
      await chatGPT.unlock(true);
      const auth = chatGPT.authService();
      const accountId = auth.vault.active().id;
      const models = await listModels(auth);
      if (auth.vault.state.activeId !== accountId || !models.some(({ id }) => id === modelId)) {
        throw new Failure('modelNotListed');
      }
      database.setPreference(modelPreference(accountId), modelId);
    },
  } satisfies Partial<Handlers>;
}
