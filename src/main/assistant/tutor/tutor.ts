import { randomUUID } from 'node:crypto';
import {
  type AssistantActivityEntry,
  type AssistantTurnRecord,
  assistantChatKey,
  type TutorRequest,
  tutorStatusCopy,
} from '#contracts/assistant';
import { Failure } from '#contracts/failures';
import type { Row } from '#contracts/tables';
import { abortable } from '#shared/abortable';
import { cutText } from '#shared/plain-words';
import { type RequestContext, requestContext } from '../../local/request-context.ts';
import { plainLanguage } from '../citations/index.ts';
import type { AssistantParts } from '../parts.ts';
import { TutorHistory } from './history.ts';
import { TutorProgress } from './progress.ts';
import { TutorSources } from './sources.ts';
import { runTutorTurn } from './turn.ts';

const TIME_LIMIT_MS = 90_000;
const REMEMBERED_TURNS = 6;

type Conversation = Pick<TutorRequest, 'scope' | 'conversationId'>;
type Asked = Omit<Extract<TutorRequest, { action: 'ask' }>, 'action' | 'requestId' | 'locale'> & {
  onActivity?(activity: AssistantActivityEntry[]): void;
};

const keyOf = ({ scope, conversationId }: Conversation) => assistantChatKey(scope, conversationId);

/** The chat about one open PDF: its conversations, and at most one answer at a time in each. */
export class Tutor {
  readonly #parts: AssistantParts;
  readonly #history: TutorHistory;
  readonly #running = new Map<string, AbortController>();

  constructor(parts: AssistantParts) {
    this.#parts = parts;
    this.#history = new TutorHistory(parts.database);
  }

  history({ scope, conversationId = '' }: Conversation): AssistantTurnRecord[] {
    return this.#history.history(this.#open(scope.id).id, conversationId);
  }

  conversations(documentId: string) {
    return this.#history.conversations(this.#open(documentId));
  }

  cancel(conversation: Conversation): void {
    this.#running.get(keyOf(conversation))?.abort();
  }

  /** Returns the conversation with the new turn last. */
  async ask(asked: Asked, request: RequestContext): Promise<AssistantTurnRecord[]> {
    const document = this.#open(asked.scope.id);
    const key = keyOf(asked);
    if (this.#running.has(key)) throw new Failure('answerRunning');
    const controller = new AbortController();
    const signal = AbortSignal.any([request.signal, controller.signal]);
    const tooLate = new Failure('answerUnfinished', { locale: request.locale });
    const timer = setTimeout(() => controller.abort(tooLate), TIME_LIMIT_MS);
    const context = { ...request, signal, modelMetrics: [] };
    const progress = new TutorProgress((activity) => {
      if (!signal.aborted) asked.onActivity?.(activity);
    });
    this.#running.set(key, controller);
    let deliveredMs: number | undefined;
    try {
      const answer = requestContext.run(context, () => this.#answer(asked, document, context, progress));
      await abortable(answer, signal);
      deliveredMs = progress.elapsedMs;
      return this.history(asked);
    } catch (error) {
      // An interrupted call may throw any error, so the reason of the interruption is thrown instead.
      signal.throwIfAborted();
      throw error;
    } finally {
      clearTimeout(timer);
      this.#running.delete(key);
      this.#saveTiming(context, progress, deliveredMs);
    }
  }

  #open(documentId: string): Row<'documents'> {
    const document = this.#parts.database.find('documents', documentId);
    if (!document) throw new Failure('openFileGone');
    this.#history.migrate(documentId);
    return document;
  }

  async #answer(asked: Asked, document: Row<'documents'>, context: RequestContext, progress: TutorProgress) {
    const { question, attachment, conversationId = '' } = asked;
    progress.add('planning', tutorStatusCopy.drafting());
    const turns = this.#history.history(document.id, conversationId, REMEMBERED_TURNS);
    const answer = await runTutorTurn({
      model: this.#parts.model,
      context,
      sources: new TutorSources(this.#parts, document, context.signal),
      progress,
      locale: plainLanguage(question, [document.title]),
      document,
      question,
      page: attachment?.page ?? asked.page ?? 1,
      attachment,
      history: turns.map((turn) => ({
        question: cutText(turn.question, 0, 4000),
        answer: cutText(turn.answer.text, 0, 2400),
      })),
    });
    context.signal.throwIfAborted();
    const turn = { id: randomUUID(), question, answer, activity: progress.activity };
    await progress.measure('save', () => this.#history.save(document.id, conversationId, turn));
  }

  #saveTiming({ signal, modelMetrics }: RequestContext, progress: TutorProgress, deliveredMs?: number): void {
    const failure = signal.aborted ? 'cancelled' : 'error';
    const timing = {
      status: deliveredMs === undefined ? failure : 'completed',
      firstTextMs: deliveredMs,
      deliveredTextMs: deliveredMs,
      totalMs: progress.elapsedMs,
      stages: progress.stages,
      modelCalls: modelMetrics,
    };
    const { database } = this.#parts;
    // A turn that quitting has cancelled ends after the database has closed.
    if (database.db.open) database.setPreference('tutor:last-timing', JSON.stringify(timing));
  }
}
