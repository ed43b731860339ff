import { Failure } from '#contracts/failures';
import {
  type Attempt,
  authorizationUrl,
  beginAttempt,
  credentials,
  redeem,
  validateCallback,
} from './attempt.ts';
import { CallbackServer } from './callback-server.ts';
import { IdentityService, isInvalidGrant } from './identity.ts';
import type { ChatGPTRegistration, ConnectedAccount, CredentialVault } from './vault.ts';

const signInLimitMs = 180_000;
const renewBeforeMs = 60_000;
const quitLimitMs = 3000;

const browserTexts = {
  connected: 'ChatGPT is connected. You can close this tab and return to Mivex.',
  handedOver: 'Continue in your browser to reconnect your saved ChatGPT account.',
  failed: 'Sign-in was not completed. Return to Mivex to try again.',
};

/** The sign-in ended on this machine, so its OAuth registration may still be good. */
class AbandonedError extends Failure {}
class CancelledError extends AbandonedError {}

/** Connects the student's ChatGPT accounts, and keeps a usable token of the active one at hand. */
export class ChatGPTAuth {
  readonly vault: CredentialVault;
  readonly fetch: typeof globalThis.fetch;
  readonly #openBrowser: (url: string) => Promise<void>;
  readonly #identity: IdentityService;
  readonly #refreshing = new Map<string, Promise<string>>();
  /** Saved accounts that could not be reconnected: the next sign-in replaces them. */
  readonly #unrecoverable = new Set<string>();
  #signIn: AbortController | undefined;
  #refused = '';

  constructor(
    vault: CredentialVault,
    openBrowser: (url: string) => Promise<void>,
    send: typeof globalThis.fetch,
  ) {
    this.vault = vault;
    this.fetch = send;
    this.#openBrowser = openBrowser;
    this.#identity = new IdentityService(send);
  }

  /** Adds an account, or reconnects the saved one with this id. Afterwards it is the active one. */
  async connect(id?: string): Promise<void> {
    if (this.#signIn) throw new Failure('signInRunning');
    this.vault.prepareConnection();
    const account = id === undefined ? undefined : this.vault.get(id);
    const known = await this.#run(beginAttempt(account, this.vault.state.pendingClientId));
    if (!known) return;
    try {
      await this.connect(known.id);
    } catch (error) {
      if (!(error instanceof CancelledError)) this.#unrecoverable.add(known.id);
      throw error;
    }
  }

  cancel(): void {
    this.#signIn?.abort(new CancelledError('signInCancelled'));
  }

  select(id: string): void {
    if (!this.vault.get(id).credentials) throw new Failure('accountSignedOut');
    this.vault.save({ activeId: id });
  }

  /** Returns whether the service revoked the access too; on this machine it is gone either way. */
  async disconnect(id: string): Promise<boolean> {
    this.cancel();
    await Promise.allSettled([this.#refreshing.get(id)]);
    const dropped = this.vault.get(id).credentials;
    this.vault.disconnect(id);
    return dropped ? this.#identity.revoke(id, dropped.refreshToken) : true;
  }

  /** The service has refused this access token, whatever the clock says: the next request gets a new one. */
  refuse(accessToken: string): void {
    this.#refused = accessToken;
  }

  async accessToken(): Promise<string> {
    const account = this.vault.active();
    this.vault.saveRenewed();
    const { accessToken, expiresAt } = account.credentials;
    if (expiresAt - Date.now() > renewBeforeMs && accessToken !== this.#refused) return accessToken;
    const refresh =
      this.#refreshing.get(account.id) ??
      this.#refresh(account).finally(() => this.#refreshing.delete(account.id));
    this.#refreshing.set(account.id, refresh);
    return refresh;
  }

  /** At quit. A refresh that is cut off has spent the saved token, so it gets a moment to finish. */
  async close(): Promise<void> {
    this.cancel();
    const refreshed = Promise.allSettled(this.#refreshing.values());
    await Promise.race([refreshed, new Promise((resolve) => setTimeout(resolve, quitLimitMs).unref())]);
    this.vault.saveRenewed();
  }

  /** One trip to the browser. Returns the saved account to reconnect instead, if the student has it already. */
  async #run(attempt: Attempt): Promise<ChatGPTRegistration | undefined> {
    const signIn = new AbortController();
    const { signal } = signIn;
    const ended = new Promise<never>((_, reject) =>
      signal.addEventListener('abort', () => reject(signal.reason)),
    );
    const timer = setTimeout(() => signIn.abort(new Failure('signInTimedOut')), signInLimitMs);
    const server = new CallbackServer(attempt.state);
    this.#signIn = signIn;
    let clientId: string | undefined;
    try {
      const callback = server.listen((redirectUri) => this.#open(attempt, server, redirectUri));
      const grant = validateCallback(await Promise.race([ended, callback]), attempt);
      clientId = grant.clientId;
      const registration = await Promise.race([ended, redeem(this.#identity, grant, attempt, signal)]);
      signal.throwIfAborted();
      const known = this.#saveAccount(registration, attempt);
      server.close(200, known ? browserTexts.handedOver : browserTexts.connected);
      return known;
    } catch (error) {
      server.close(400, browserTexts.failed);
      if (!attempt.account && isInvalidGrant(error)) this.vault.save({ pendingClientId: clientId });
      else if (attempt.pendingClientId && !(error instanceof AbandonedError)) {
        this.vault.save({ pendingClientId: undefined });
      }
      throw error;
    } finally {
      clearTimeout(timer);
      this.#signIn = undefined;
    }
  }

  async #open(attempt: Attempt, server: CallbackServer, redirectUri: string): Promise<void> {
    const page = authorizationUrl(attempt, this.vault.state.hostId, redirectUri);
    try {
      // A connected account's page carries its ID token, and every user of the machine can read a command line.
      await this.#openBrowser(attempt.account?.credentials ? server.detourTo(page) : page);
    } catch {
      throw new AbandonedError('signInWithoutBrowser');
    }
  }

  /** Saves the account, unless it is a second registration of a saved one: then it returns that one. */
  #saveAccount(registration: ChatGPTRegistration, attempt: Attempt): ChatGPTRegistration | undefined {
    const { registrations } = this.vault.state;
    if (registrations.some(({ id, subject }) => id === registration.id && subject !== registration.subject)) {
      throw new Failure('accountMismatch');
    }
    const others = registrations.filter(({ id }) => id !== registration.id);
    const twins = attempt.account ? [] : others.filter((saved) => isSameStudent(saved, registration));
    const known = twins.find(({ id }) => !this.#unrecoverable.has(id));
    if (known) return known;
    this.vault.save({
      registrations: [...others.filter((saved) => !twins.includes(saved)), registration],
      pendingClientId: undefined,
      activeId: registration.id,
    });
    this.#unrecoverable.delete(registration.id);
    return undefined;
  }

  async #refresh({ id, credentials: previous }: ConnectedAccount): Promise<string> {
    if (Date.now() < (previous.earliestRefreshAt ?? 0) && previous.accessToken !== this.#refused) {
      if (Date.now() < previous.expiresAt) return previous.accessToken;
      throw new Failure('connectionNotRenewed');
    }
    const form = { grant_type: 'refresh_token', client_id: id, refresh_token: previous.refreshToken };
    const tokens = await this.#identity.exchange(form);
    if (this.vault.state.registrations.find((saved) => saved.id === id)?.credentials !== previous) {
      throw new Failure('connectionChanged');
    }
    const renewed = credentials(tokens, previous);
    this.vault.setRenewed(id, renewed);
    return renewed.accessToken;
  }
}

function isSameStudent(saved: ChatGPTRegistration, added: ChatGPTRegistration): boolean {
  const email = added.email.trim().toLowerCase();
  return saved.subject === added.subject || (email !== '' && saved.email.trim().toLowerCase() === email);
}
