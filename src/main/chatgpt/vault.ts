import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as z from 'zod';
import { Failure } from '#contracts/failures';
import type { ChatGPTAccountSummary } from '#contracts/settings';
import { writeAtomically } from '../local/atomic.ts';
import type { Secrets } from '../platform/port.ts';

const filled = z.string().min(1);

const credentialsSchema = z.object({
  accessToken: filled,
  refreshToken: filled,
  idToken: filled,
  expiresAt: z.number(),
  earliestRefreshAt: z.number().optional(),
  scopes: z.array(z.string()),
});

const registrationSchema = z.object({
  /** The OAuth client registered for this account, and the account's id everywhere. */
  id: filled,
  subject: filled,
  email: z.string(),
  credentials: credentialsSchema.optional(),
});

const vaultStateSchema = z.object({
  hostId: filled,
  /** A client that was registered, but whose first sign-in didn't complete. */
  pendingClientId: filled.optional(),
  activeId: filled.optional(),
  registrations: z.array(registrationSchema),
});

export type ChatGPTCredentials = z.infer<typeof credentialsSchema>;
export type ChatGPTRegistration = z.infer<typeof registrationSchema>;
export type ConnectedAccount = Required<ChatGPTRegistration>;
export type VaultState = Readonly<z.infer<typeof vaultStateSchema>>;

export const vaultFile = (directory: string) => join(directory, 'chatgpt.enc');

/** The student's ChatGPT accounts, in one encrypted file. A file that can't be read is never thrown away. */
export class CredentialVault {
  readonly #file: string;
  readonly #encryption: Secrets;
  #state: VaultState = { hostId: `urn:uuid:${randomUUID()}`, registrations: [] };
  #unreadable = false;
  #unsaved = false;

  constructor(directory: string, encryption: Secrets) {
    this.#file = vaultFile(directory);
    this.#encryption = encryption;
    if (existsSync(this.#file)) this.#load();
  }

  /** Reads as empty while the file is unreadable. */
  get state(): VaultState {
    return this.#state;
  }

  accounts(): ChatGPTAccountSummary[] {
    this.#requireReadable();
    return this.#state.registrations.map(({ id, email, credentials }, index) => ({
      id,
      label: `${email || 'ChatGPT account'} · ${index + 1}`,
      connected: credentials !== undefined,
      active: id === this.#state.activeId,
    }));
  }

  get(id: string): ChatGPTRegistration {
    this.#requireReadable();
    const registration = this.#state.registrations.find((saved) => saved.id === id);
    if (!registration) throw new Failure('accountNotSaved');
    return registration;
  }

  active(): ConnectedAccount {
    this.#requireReadable();
    if (!this.#state.activeId) throw new Failure('modelNotConnected');
    const { credentials, ...account } = this.get(this.#state.activeId);
    if (!credentials) throw new Failure('modelSignedOut');
    return { ...account, credentials };
  }

  /** Before a sign-in: gives an unreadable file a second try, then sets it aside and begins anew. */
  prepareConnection(): void {
    if (this.#unreadable && existsSync(this.#file)) {
      const bytes = this.#load();
      const backup = `${this.#file}.recovery-${randomUUID()}.bak`;
      if (this.#unreadable) writeFileSync(backup, bytes, { mode: 0o600, flag: 'wx', flush: true });
    }
    this.#persist(this.#state);
    this.#unreadable = false;
  }

  /** Changes memory and disk together, or neither. */
  save(change: Partial<VaultState>): void {
    this.#requireReadable();
    this.#persist({ ...this.#state, ...change });
  }

  /** Drops the account's tokens; the account stays listed. */
  disconnect(id: string): void {
    const { activeId } = this.#state;
    this.save({
      registrations: this.#withCredentials(id, undefined),
      activeId: activeId === id ? undefined : activeId,
    });
  }

  /** Renewed tokens are kept even when the disk fails: the old ones are spent. */
  setRenewed(id: string, credentials: ChatGPTCredentials): void {
    this.#state = { ...this.#state, registrations: this.#withCredentials(id, credentials) };
    this.#unsaved = true;
    this.saveRenewed();
  }

  /** Catches up on renewed tokens that only memory holds. */
  saveRenewed(): void {
    try {
      if (this.#unsaved) this.#persist(this.#state);
    } catch (error) {
      console.error('Could not save the renewed ChatGPT connection:', error);
    }
  }

  #withCredentials(id: string, credentials: ChatGPTCredentials | undefined): ChatGPTRegistration[] {
    return this.#state.registrations.map((saved) => (saved.id === id ? { ...saved, credentials } : saved));
  }

  #load(): Uint8Array {
    this.#requireEncryption();
    const bytes = readFileSync(this.#file);
    try {
      this.#state = vaultStateSchema.parse(JSON.parse(this.#encryption.decrypt(bytes)));
      this.#unreadable = false;
    } catch {
      this.#unreadable = true;
    }
    return bytes;
  }

  #persist(state: VaultState): void {
    this.#requireEncryption();
    const text = JSON.stringify(vaultStateSchema.parse(state));
    writeAtomically(this.#file, this.#encryption.encrypt(text));
    this.#state = state;
    this.#unsaved = false;
  }

  #requireEncryption(): void {
    if (!this.#encryption.available()) throw new Failure('modelKeychain');
  }

  #requireReadable(): void {
    if (!this.#unreadable) return;
    throw new Failure('connectionLocked');
  }
}
