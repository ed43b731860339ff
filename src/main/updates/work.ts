/** Counts the work in flight, so that an update can wait for its end. */
export class UpdateWork {
  #count = 0;
  #onIdle: (() => void)[] = [];

  get busy(): boolean {
    return this.#count > 0;
  }

  /** Counts one piece of work as running. Call the returned function once, when it has ended. */
  begin(): () => void {
    this.#count++;
    return () => {
      if (--this.#count === 0) for (const wake of this.#onIdle.splice(0)) wake();
    };
  }

  async track<Result>(run: () => Result | Promise<Result>): Promise<Result> {
    const finish = this.begin();
    try {
      return await run();
    } finally {
      finish();
    }
  }

  async drain(): Promise<void> {
    while (this.busy) await new Promise<void>((resolve) => this.#onIdle.push(resolve));
  }
}

export const updateWork = new UpdateWork();
