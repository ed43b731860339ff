// The conversations with the assistant and with the tutor, which is asked about one document.
import type {
  AssistantAttachment,
  AssistantProgressEvent,
  AssistantScope,
  AssistantTurnRecord,
  ConversationListEntry,
} from '#contracts/assistant';
import { getLocale } from '#messages/text';
import { mivexLocal } from './bridge.ts';
import { announce } from './events.ts';

export interface Chat {
  scope: AssistantScope;
  /** Absent for the scope's default conversation. */
  conversationId?: string;
}

export interface Question {
  requestId: string;
  question: string;
  attachment?: AssistantAttachment;
  /** The page that the student has before them, for the tutor. */
  page?: number;
}

export interface ConversationChange {
  title?: string;
  pinned?: boolean;
  deleted?: boolean;
}

export function loadTurns({ scope, conversationId }: Chat): Promise<AssistantTurnRecord[]> {
  const request = { action: 'history', conversationId } as const;
  return scope.kind === 'document'
    ? mivexLocal().tutor({ ...request, scope })
    : mivexLocal().assistant({ ...request, scope });
}

/** Returns all turns of the conversation, the new one last. */
export function askQuestion({ scope, conversationId }: Chat, { page, ...question }: Question) {
  const request = { action: 'ask', conversationId, locale: getLocale(), ...question } as const;
  return scope.kind === 'document'
    ? mivexLocal().tutor({ ...request, scope, page })
    : mivexLocal().assistant({ ...request, scope });
}

export function cancelAnswer({ scope, conversationId }: Chat): Promise<unknown> {
  const request = { action: 'cancel', conversationId } as const;
  return scope.kind === 'document'
    ? mivexLocal().tutor({ ...request, scope })
    : mivexLocal().assistant({ ...request, scope });
}

export function listConversations(scope: AssistantScope): Promise<ConversationListEntry[]> {
  return scope.kind === 'document'
    ? mivexLocal().tutor({ action: 'list', scope })
    : mivexLocal().assistant({ action: 'list', scope });
}

/** Through every scope of the assistant. */
export const searchConversations = (query: string) => mivexLocal().assistant({ action: 'list', query });

export async function updateConversation(chat: Chat, change: ConversationChange): Promise<void> {
  await mivexLocal().assistant({ action: 'update', ...chat, ...change });
  announce('desktop:conversations-changed');
}

export const onAnswerProgress = (listener: (progress: AssistantProgressEvent) => void) =>
  mivexLocal().onAssistantProgress(listener);
