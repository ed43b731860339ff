import type { MockExamRunView } from '#contracts/mock-exams';
import * as m from '#messages';
import { text } from '#messages/text';
import { Queue } from '#shared/queue';
import { Store } from '../../data/store.ts';
import { saveMockExamAnswer, submitMockExam } from '../../data/study-services.ts';
import { createTypingPause } from '../../data/typing-pause.ts';
import { toast } from '../../kit/toast.tsx';

const timeUpUnanswered = text(
  'Time is up. You gave no answer, so this attempt doesn’t count.',
  '시간이 끝났어요. 쓴 답안이 없어서 이번 응시는 기록에 남지 않아요.',
);

interface SheetState {
  /** By question id, as they stand on the screen. */
  responses: Record<string, string>;
  /** The ids of the questions whose response the host hasn't confirmed yet. */
  unsaved: ReadonlySet<string>;
  /** Those of them that are being sent. */
  saving: ReadonlySet<string>;
  /** Those of them whose last save has failed. */
  failed: ReadonlySet<string>;
  /** Stays set once the run is submitted. */
  isSubmitting: boolean;
}

const without = (ids: ReadonlySet<string>, id: string) => new Set([...ids].filter((other) => other !== id));

/** The answers of a run in progress. Each stays here until the host has it, by a save or with the submission. */
export class AnswerSheet extends Store<SheetState> {
  readonly #runId: string;
  readonly #onSubmitted: () => Promise<void>;
  readonly #pauses = new Map<string, ReturnType<typeof createTypingPause>>();
  /** The saves of one question keep their order; those of different ones don't wait for each other. */
  readonly #queues = new Map<string, Queue>();
  #submission: Promise<void> | undefined;

  constructor(run: MockExamRunView, onSubmitted: () => Promise<void>) {
    const responses = Object.entries(run.answers).map(([id, { response }]) => [id, response]);
    super({
      responses: Object.fromEntries(responses),
      unsaved: new Set(),
      saving: new Set(),
      failed: new Set(),
      isSubmitting: false,
    });
    this.#runId = run.id;
    this.#onSubmitted = onSubmitted;
  }

  /** Saves after a pause, and every few seconds without one. */
  type(questionId: string, response: string): void {
    const { responses, unsaved, isSubmitting } = this.state;
    if (isSubmitting) return;
    this.set({
      responses: { ...responses, [questionId]: response },
      unsaved: new Set(unsaved).add(questionId),
    });
    const pause = this.#pauses.get(questionId) ?? createTypingPause(() => this.saveNow(questionId));
    this.#pauses.set(questionId, pause);
    pause.noteTyping();
  }

  choose(questionId: string, letter: string): void {
    this.type(questionId, letter);
    this.saveNow(questionId);
  }

  /** Reports its own failure. */
  saveNow(questionId: string): void {
    this.#save(questionId).catch(() => {});
  }

  hasUnsaved = (): boolean => this.state.unsaved.size > 0;

  /** Rejects when an answer could not be saved. */
  flush = async (): Promise<void> => {
    await this.#submission;
    const outcomes = await Promise.allSettled([...this.state.unsaved].map((id) => this.#save(id)));
    // A save that comes after the time is up starts the submission, which includes the answer.
    await this.#submission;
    const failure = outcomes.find((outcome) => outcome.status === 'rejected');
    if (failure && this.hasUnsaved()) throw failure.reason;
  };

  /** Reports its own failure, after which the run goes on. */
  submit = (): Promise<void> | undefined => {
    if (!this.state.isSubmitting) this.#submission = this.#submit();
    return this.#submission;
  };

  timeUp = (): void => {
    if (this.state.isSubmitting) return;
    const isAnswered = Object.values(this.state.responses).some((response) => response.trim());
    toast.info(isAnswered ? m.mock_exam_time_up() : timeUpUnanswered());
    this.submit();
  };

  async #save(questionId: string): Promise<void> {
    this.#pauses.get(questionId)?.end();
    const queue = this.#queues.get(questionId) ?? new Queue();
    this.#queues.set(questionId, queue);
    if (this.state.isSubmitting || !this.state.unsaved.has(questionId)) return;
    const response = this.state.responses[questionId];
    this.set({ saving: new Set(this.state.saving).add(questionId) });
    try {
      await queue.run(() => this.#send(questionId, response));
      const isLatest = queue.size === 0 && this.state.responses[questionId] === response;
      if (isLatest) this.set({ unsaved: without(this.state.unsaved, questionId) });
    } finally {
      if (queue.size === 0) this.set({ saving: without(this.state.saving, questionId) });
    }
  }

  async #send(questionId: string, response: string | undefined): Promise<void> {
    const data = { runId: this.#runId, questionId, response };
    const answer = await saveMockExamAnswer({ data }).catch(() => ({ error: m.err_generic() }));
    if (!('error' in answer)) return this.set({ failed: without(this.state.failed, questionId) });
    if ('expired' in answer) this.timeUp();
    if (!this.state.isSubmitting) {
      toast.error(answer.error);
      this.set({ failed: new Set(this.state.failed).add(questionId) });
    }
    throw new Error(answer.error);
  }

  async #submit(): Promise<void> {
    this.set({ isSubmitting: true });
    await Promise.all([...this.#queues.values()].map((queue) => queue.idle()));
    const data = { runId: this.#runId, responses: this.state.responses };
    const answer = await submitMockExam({ data }).catch(() => ({ error: m.err_generic() }));
    if ('error' in answer) {
      toast.error(answer.error);
      return this.set({ isSubmitting: false, failed: this.state.unsaved });
    }
    this.set({ unsaved: new Set() });
    await this.#onSubmitted();
  }
}
