/*
 * Holds the local profile in one Resource that the page shares, and disconnects the account that
 * is marked as active.
 */
import { mivex } from './bridge.ts';
import { Resource } from './resource.ts';
import { callLocalService } from './services.ts';

const profile = new Resource(callLocalService('profile:get'));

/** Read once for the life of the page. */
export const getLocalProfile = () => profile.load();
export const clearLocalProfileCache = () => profile.clear();

export async function disconnectActiveChatGpt(): Promise<void> {
  const active = (await mivex().accounts()).find((account) => account.active);
  // Without an active account there is nothing to disconnect.
  if (active) await mivex().disconnect(active.id);
}
