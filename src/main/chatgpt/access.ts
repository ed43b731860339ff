import type { Desktop } from '../platform/port.ts';
import { ChatGPTAuth } from './auth.ts';
import { CredentialVault } from './vault.ts';

/** Makes the sign-in service on first use: opening the vault may ask for the keychain, which can be locked. */
export class ChatGPTAccess {
  readonly #create: () => ChatGPTAuth;
  #auth: ChatGPTAuth | undefined;

  constructor(
    userData: string,
    desktop: Pick<Desktop, 'secrets' | 'openExternal'>,
    send: typeof globalThis.fetch,
  ) {
    const openBrowser = (url: string) => desktop.openExternal(url);
    this.#create = () => new ChatGPTAuth(new CredentialVault(userData, desktop.secrets), openBrowser, send);
  }

  /** The service, if anything has needed it yet. */
  get started(): ChatGPTAuth | undefined {
    return this.#auth;
  }

  authService(): ChatGPTAuth {
    this.#auth ??= this.#create();
    return this.#auth;
  }

  /** Null too when the vault can't be opened. */
  activeAccountId(): string | null {
    try {
      return this.authService().vault.state.activeId ?? null;
    } catch {
      return null;
    }
  }
}
