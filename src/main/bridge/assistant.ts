import { type AssistantActivityEntry, type AssistantScope, assistantChatKey } from '#contracts/assistant';
import { codeOf, Failure } from '#contracts/failures';
import { StructuredOutputError } from '#contracts/model-failures';
import type { Locale } from '#messages/text';
import type { Host } from '../host.ts';
import type { RequestContext } from '../local/request-context.ts';
import type { Handlers } from './handlers.ts';

const TEXT_EVERY_MS = 80;

interface Question {
  requestId?: string;
  scope: AssistantScope;
  conversationId?: string;
}

/** Tells the page how an answer is coming on. A text that is held back goes out with the next activity. */
function progressNotices(window: Host['window'], { requestId, scope, conversationId }: Question) {
  if (!requestId) return {};
  const notice = { requestId, key: assistantChatKey(scope, conversationId), text: '' };
  let textSentAt = -Infinity;
  return {
    onText(text: string) {
      notice.text = text;
      if (text && performance.now() - textSentAt < TEXT_EVERY_MS) return;
      textSentAt = performance.now();
      window.send('assistant:progress', { ...notice });
    },
    onActivity: (activity: AssistantActivityEntry[]) =>
      window.send('assistant:progress', { ...notice, activity }),
  };
}

export function assistantHandlers({ assistant, tutor, requests, window }: Host) {
  /**
   * An answer that was unusable, or was cut off by its time limit or a change of account, may simply be asked for
   * again. What else is wrong with it is said in words for the model, or for us.
   */
  const answer = <Turns>(locale: Locale, ask: (context: RequestContext) => Promise<Turns>) =>
    requests.run(locale, (context) =>
      ask(context).catch((error) => {
        if (!context.signal.aborted) {
          const wasStopped = error instanceof Error && error.name === 'AbortError';
          const isUnusable = error instanceof StructuredOutputError;
          if (wasStopped || (codeOf(error) && !isUnusable)) throw error;
          console.error('An answer could not be finished:', error);
        }
        throw new Failure('answerUnfinished', { locale });
      }),
    );

  return {
    'assistant:request': {
      history: (request) => assistant.history(request),
      list: ({ scope, query }) => assistant.conversations(scope, query),
      update(request) {
        assistant.updateConversation(request, request);
        return [];
      },
      cancel(request) {
        assistant.cancel(request);
        return [];
      },
      ask: (request) =>
        answer(request.locale, (context) =>
          assistant.ask({ ...request, ...progressNotices(window, request) }, context),
        ),
    },
    'tutor:request': {
      history: (request) => tutor.history(request),
      list: ({ scope }) => tutor.conversations(scope.id),
      cancel(request) {
        tutor.cancel(request);
        return [];
      },
      ask(request) {
        const { onActivity } = progressNotices(window, request);
        return answer(request.locale, (context) => tutor.ask({ ...request, onActivity }, context));
      },
    },
  } satisfies Partial<Handlers>;
}
