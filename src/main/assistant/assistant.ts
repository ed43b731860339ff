/*
 * Takes a question through its whole life: it claims the conversation, runs the answering function
 * with the stored turns, and saves the result as a new turn. The map of running controllers is
 * both the lock that refuses a second question and the handle by which cancelling or deleting
 * reaches the first. Questions about a single course take a shorter way that touches neither the
 * map nor the stored conversations.
 */
import { randomUUID } from 'node:crypto';
import {
  type AssistantActivityEntry,
  type AssistantAnswerRecord,
  type AssistantScope,
  type AssistantTurnRecord,
  assistantConversationKey,
} from '#contracts/assistant';
import { Failure } from '#contracts/failures';
import type { Locale } from '#messages/text';
import { abortable } from '#shared/abortable';
import { type RequestContext, requestContext } from '../local/request-context.ts';
import { answerCourse } from './answers/course.ts';
import { plainLanguage } from './citations/index.ts';
import { type ConversationMeta, Conversations } from './conversations.ts';
import type { AssistantParts, AssistantQuestion } from './parts.ts';
import { answerWithTools } from './turn/index.ts';

interface Conversation {
  scope: AssistantScope;
  conversationId?: string;
}

/**
 * The omitted fields are not the caller's to set: the turns come from storage, the locale and
 * signal from the request.
 */
type Asked = Conversation & Omit<AssistantQuestion, 'turns' | 'locale' | 'signal'>;

const keyOf = ({ scope, conversationId }: Conversation) => assistantConversationKey(scope, conversationId);

/** The course assistant: its conversations, and at most one answer at a time in each. */
export class Assistant {
  readonly #parts: AssistantParts;
  readonly #answer: typeof answerWithTools;
  readonly #conversations: Conversations;
  /**
   * An entry lives exactly as long as its ask call, keyed like the stored conversation.
   */
  readonly #running = new Map<string, AbortController>();

  constructor(parts: AssistantParts, answer = answerWithTools) {
    this.#parts = parts;
    this.#answer = answer;
    this.#conversations = new Conversations(parts.database);
  }

  history(conversation: Conversation): AssistantTurnRecord[] {
    return this.#conversations.history(keyOf(conversation));
  }

  conversations(scope?: AssistantScope, query?: string) {
    return this.#conversations.list(scope, query);
  }

  updateConversation(conversation: Conversation, changes: ConversationMeta): void {
    // Aborting first keeps the running answer from being saved into a conversation that was just
    // deleted. Other changes, such as a new title, let it go on.
    if (changes.deleted) this.cancel(conversation);
    this.#conversations.update(keyOf(conversation), changes);
  }

  cancel(conversation: Conversation): void {
    // The entry stays until ask reaches its finally block, so a new question in the same tick is
    // still refused.
    this.#running.get(keyOf(conversation))?.abort();
  }

  /** Returns the conversation with the new turn last. A cancelled question fails at once, and stores nothing. */
  async ask(asked: Asked, request: RequestContext): Promise<AssistantTurnRecord[]> {
    const key = keyOf(asked);
    request.signal.throwIfAborted();
    // No await stands between this check and the set below, so two calls cannot both get through.
    if (this.#running.has(key)) throw new Failure('answerRunning');
    const controller = new AbortController();
    const signal = AbortSignal.any([request.signal, controller.signal]);
    this.#running.set(key, controller);
    try {
      // Fails as soon as the signal aborts, even while the answering function is still at work.
      const turn = await abortable(this.#turn(asked, { ...request, signal }), signal);
      // An abort can still arrive between the end of the turn and this line. From here on nothing
      // is awaited, so none can come between the check and the save.
      signal.throwIfAborted();
      this.#conversations.save(key, turn);
      return this.history(asked);
    } finally {
      this.#running.delete(key);
    }
  }

  /** One question about a synced course, from its LMS records alone. It belongs to no conversation. */
  async askCourse(
    { courseId, question, locale }: { courseId: string; question: string; locale: Locale },
    signal: AbortSignal,
  ): Promise<AssistantAnswerRecord> {
    const { store } = this.#parts;
    const course = store.courses().find(({ id }) => id === courseId);
    if (!course) throw new Failure('courseNotSynced');
    // Where the letters of the question settle its language, that language wins over the caller's
    // locale.
    const { text, citations, lastSyncedAt, assistantEvidence } = await answerCourse(this.#parts, {
      course,
      sources: store.sources(courseId),
      question,
      locale: plainLanguage(question) ?? locale,
      signal,
    });
    return { text, citations, lastSyncedAt, assistantEvidence };
  }

  /**
   * Builds the turn but does not store it; ask does so once it has checked the signal again.
   */
  async #turn(asked: Asked, request: RequestContext): Promise<AssistantTurnRecord> {
    const { scope, question, attachment, sourceScopes } = asked;
    const { signal, locale } = request;
    const turns = this.history(asked);
    const context: RequestContext = { ...request, assistantBackend: 'responses' };
    let activity: AssistantActivityEntry[] = [];
    // A cancelled answer may take a moment to end, and must not show up in the next one meanwhile.
    const onText = (text: string) => {
      if (!signal.aborted) asked.onText?.(text);
    };
    const onActivity = (entries: AssistantActivityEntry[]) => {
      // Each call replaces the list, so the turn keeps the last one reported: after one entry and
      // then two, those two are stored.
      activity = entries;
      if (!signal.aborted) asked.onActivity?.(entries);
    };
    const reply = await requestContext.run(context, () =>
      this.#answer(this.#parts, {
        scope,
        question,
        locale,
        signal,
        turns,
        attachment,
        sourceScopes,
        onText,
        onActivity,
      }),
    );
    // Fields are picked by name, so whatever else a reply carries, such as materialEvidence, is
    // not stored.
    const { text, citations, lastSyncedAt, assistantEvidence, foundFiles, pendingRequest } = reply;
    return {
      id: randomUUID(),
      question,
      answer: { text, citations, lastSyncedAt, assistantEvidence, foundFiles },
      activity,
      pendingRequest,
    };
  }
}
