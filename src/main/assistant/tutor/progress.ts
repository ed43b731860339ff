import { randomUUID } from 'node:crypto';
import { type AssistantActivityEntry, tutorStatusCopy } from '#contracts/assistant';

interface Stage {
  stage: string;
  startMs: number;
  durationMs: number;
  /** The hits of a lookup. */
  results?: number;
}

/** What a turn has done so far: for the student, and with its times for us. Texts are in the request's language. */
export class TutorProgress {
  readonly activity: AssistantActivityEntry[] = [];
  readonly stages: Stage[] = [];
  readonly #started = performance.now();
  readonly #send: (activity: AssistantActivityEntry[]) => void;

  constructor(send: (activity: AssistantActivityEntry[]) => void) {
    this.#send = send;
  }

  get elapsedMs(): number {
    return Math.round(performance.now() - this.#started);
  }

  get #isRevising(): boolean {
    return this.activity.some(({ kind }) => kind === 'revising');
  }

  /** The panel shows only that the tutor drafts or revises; the other entries are stored with the turn. */
  add(kind: AssistantActivityEntry['kind'], text: string): void {
    this.activity.push({ id: randomUUID(), kind, text });
    if (kind === 'planning' || kind === 'revising') this.#send([...this.activity]);
  }

  validate(): void {
    if (!this.#isRevising) this.add('validating', tutorStatusCopy.validating());
  }

  revise(): void {
    if (!this.#isRevising) this.add('revising', tutorStatusCopy.revising());
  }

  async measure<Result>(
    stage: string,
    work: () => Result | Promise<Result>,
    count?: (result: Result) => number,
  ): Promise<Result> {
    const startMs = this.elapsedMs;
    let results: number | undefined;
    try {
      const result = await work();
      results = count?.(result);
      return result;
    } finally {
      this.stages.push({ stage, startMs, durationMs: this.elapsedMs - startMs, results });
    }
  }
}
