import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { DreloSnapshot } from '#contracts/drelo';
import { Failure } from '#contracts/failures';
import { writeAtomically } from '../local/atomic.ts';
import type { Secrets } from '../platform/port.ts';

/** The student's token for the LMS: encrypted on disk, or in memory until the program ends. */
export class DreloToken {
  readonly #path: string;
  readonly #secrets: Secrets;
  #forThisSession: string | null = null;

  constructor(userData: string, secrets: Secrets) {
    this.#path = join(userData, 'drelo.enc');
    this.#secrets = secrets;
  }

  get storage(): DreloSnapshot['tokenStorage'] {
    if (this.#forThisSession) return 'session';
    return existsSync(this.#path) ? 'keychain' : null;
  }

  /** For a token that is about to be saved. */
  prepareSave = (): Promise<void> => this.#secrets.unlockToSave();

  get connected(): boolean {
    return this.storage !== null;
  }

  /** Call this before `read`. Only for what students do themselves are they asked again for a key they refused. */
  async unlock(anew: boolean): Promise<void> {
    if (this.storage === 'keychain') await this.#secrets.unlock(anew);
  }

  read(): string {
    if (this.#forThisSession) return this.#forThisSession;
    if (!this.connected) throw new Failure('dreloNotConnected');
    if (!this.#secrets.available()) throw new Failure('keychainClosed');
    const encrypted = readFileSync(this.#path);
    try {
      return this.#secrets.decrypt(encrypted);
    } catch {
      throw new Failure('keyLocked');
    }
  }

  /** With `remember`, the keychain must be open. */
  save(token: string, remember = true): void {
    if (!remember) {
      this.remove();
      this.#forThisSession = token;
      return;
    }
    if (!this.#secrets.available()) {
      throw new Failure('keyNotSaved', {
        message:
          'Keychain is unavailable. Your token was not saved. Allow Mivex to access your Mac Keychain, then try again.',
      });
    }
    writeAtomically(this.#path, this.#secrets.encrypt(token));
    this.#forThisSession = null;
  }

  remove(): void {
    rmSync(this.#path, { force: true });
    this.#forThisSession = null;
  }
}
