import { type AssistantActivityEntry, type AssistantScope, assistantChatKey } from '#contracts/assistant';
import { Failure } from '#contracts/failures';
import { StructuredOutputError } from '#contracts/model-failures';
import type { Locale } from '#messages/text';
import { CitationValidationError } from '../assistant/index.ts';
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
   * again. What is wrong with its sources is said in words for the model.
   */
  const answer = <Turns>(locale: Locale, ask: (context: RequestContext) => Promise<Turns>) =>
    requests.run(locale, (context) =>
      ask(context).catch((error) => {
        const isUnusable = error instanceof StructuredOutputError || error instanceof CitationValidationError;
        throw isUnusable || context.signal.aborted ? new Failure('answerUnfinished', { locale }) : error;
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
