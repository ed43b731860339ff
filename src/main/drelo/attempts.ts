import { type FailedPart, Failure, toStored } from '#contracts/failures';
import type { DreloClient, RemoteItem } from './client.ts';
import { describe, hasStatus, needsNewKey } from './errors.ts';
import { CLOSED } from './remote-items.ts';
import { firstText } from './source.ts';

type Subject = Pick<FailedPart, 'area' | 'title'>;

/** The steps of one pass: what fails in one of them leaves a line for the student, and the pass goes on. */
export class Attempts {
  readonly failures: FailedPart[] = [];
  readonly #client: DreloClient;
  readonly #signal: AbortSignal;
  /** Whether the site has refused something, and has taken the token for nothing since. */
  #mayBeRevoked = false;

  constructor(client: DreloClient, signal: AbortSignal) {
    this.#client = client;
    this.#signal = signal;
  }

  /** Undefined after a failure. */
  async run<Result>(subject: Subject, step: () => Promise<Result>): Promise<Result | undefined> {
    try {
      return await step();
    } catch (error) {
      this.#signal.throwIfAborted();
      if (needsNewKey(error)) throw error;
      this.#mayBeRevoked ||= hasStatus(error, [401]);
      this.failures.push({ ...subject, ...describe(error) });
      return undefined;
    }
  }

  /** What the teacher has closed is no failure: the result is then null. */
  runIfOpen<Result>(subject: Subject, step: () => Promise<Result>): Promise<Result | null | undefined> {
    return this.run(subject, async () => {
      try {
        return await step();
      } catch (error) {
        if (!hasStatus(error, CLOSED)) throw error;
        this.#mayBeRevoked ||= hasStatus(error, [401]);
        return null;
      }
    });
  }

  /** An item that can't be asked for costs no other, and is named. */
  async list(area: Subject['area'], path: string): Promise<RemoteItem[]> {
    const items = await this.#client.list(path, (item) => {
      const title = firstText(item.title, item.display_name, item.name);
      this.failures.push({ area, title, ...toStored(new Failure('dreloHugeId')) });
    });
    this.#mayBeRevoked = false;
    return items;
  }

  /** A token that was revoked during the pass gets a 401 too. */
  async checkKey(): Promise<void> {
    if (this.#mayBeRevoked) await this.#client.checkToken();
  }
}
