/** Runs work one after the other, in the order of arrival. A failure goes to its own caller and stops nothing. */
export class Queue {
  #last: Promise<unknown> = Promise.resolve();
  #size = 0;

  /** The work that runs or waits. */
  get size(): number {
    return this.#size;
  }

  run<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    this.#size++;
    const result = this.#last.then(work).finally(() => this.#size--);
    this.#last = result.catch(() => {});
    return result;
  }

  /** Waits until nothing is left, also for work that arrives meanwhile. */
  async idle(): Promise<void> {
    while (this.#size > 0) await this.#last;
  }
}
