import { existsSync } from 'node:fs';
import type { Desktop, Secrets } from '../platform/port.ts';
import { ChatGPTAuth } from './auth.ts';
import { CredentialVault, vaultFile } from './vault.ts';

/** Makes the sign-in service on first use: opening the vault may ask for the keychain, which can be locked. */
export class ChatGPTAccess {
  readonly #create: () => ChatGPTAuth;
  readonly #userData: string;
  readonly #secrets: Secrets;
  #auth: ChatGPTAuth | undefined;

  constructor(
    userData: string,
    desktop: Pick<Desktop, 'secrets' | 'openExternal'>,
    send: typeof globalThis.fetch,
  ) {
    this.#userData = userData;
    this.#secrets = desktop.secrets;
    const openBrowser = (url: string) => desktop.openExternal(url);
    this.#create = () => new ChatGPTAuth(new CredentialVault(userData, desktop.secrets), openBrowser, send);
  }

  /**
   * Call this before using the accounts: the system may ask the student for its keychain. They are asked again only
   * `anew`, for something that they do themselves.
   */
  async unlock(anew = false): Promise<void> {
    if (existsSync(vaultFile(this.#userData))) await this.#secrets.unlock(anew);
  }

  /** The same for an account that is about to be saved. */
  prepareSignIn = (): Promise<void> => this.#secrets.unlockToSave();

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
