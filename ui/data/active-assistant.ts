import * as z from 'zod/mini';
import {
  type AssistantScope,
  assistantChatKey,
  assistantScopeKey,
  assistantScopeSchema,
} from '#contracts/assistant';
import type { Chat } from './conversations.ts';
import { writeDraft } from './drafts.ts';
import { readStored, readStoredJson, writeStored } from './storage.ts';

/** The conversation that the assistant shows. */
export interface ActiveAssistant extends Chat {
  label: string;
  title?: string;
  /** The term that was current then. */
  during?: string;
  /** Is put into the question field when the assistant opens. */
  question?: string;
}

const activeKey = 'mivex:assistant-active';
const selectedKey = (scope: AssistantScope) => `mivex:assistant-selected:${assistantScopeKey(scope)}`;

const textOrNone = z.catch(z.optional(z.string()), undefined);
const storedSchema = z.object({
  scope: assistantScopeSchema,
  label: z.string(),
  conversationId: textOrNone,
  title: textOrNone,
  during: textOrNone,
});

export function readActiveAssistant(): ActiveAssistant | undefined {
  return storedSchema.safeParse(readStoredJson(activeKey)).data;
}

export function saveActiveAssistant({ scope, label, conversationId, title, during }: ActiveAssistant): void {
  writeStored(activeKey, JSON.stringify({ scope, label, conversationId, title, during }));
}

export const readSelectedConversation = (scope: AssistantScope) =>
  readStored(selectedKey(scope)) || undefined;

export function saveSelectedConversation({ scope, conversationId = '' }: Chat): void {
  writeStored(selectedKey(scope), conversationId);
}

const unsentKey = (scope: AssistantScope) =>
  `mivex:assistant-unsent${scope.kind === 'document' ? `:${scope.id}` : ''}` as const;
const chatSchema = z.object({ scope: assistantScopeSchema, conversationId: textOrNone });
/** Earlier versions kept one. */
const unsentSchema = z.union([
  z.array(chatSchema),
  z.pipe(
    chatSchema,
    z.transform((chat) => [chat]),
  ),
]);

const readUnsentChats = (scope: AssistantScope): Chat[] =>
  unsentSchema.safeParse(readStoredJson(unsentKey(scope))).data ?? [];

const isSameChat = (one: Chat, other: Chat) =>
  assistantChatKey(one.scope, one.conversationId) === assistantChatKey(other.scope, other.conversationId);

/**
 * The new chat, other than the one shown, that holds a question which wasn't sent yet: no list leads to it. The tutor has
 * its own for each file.
 */
export function findUnsentChat(shown: Chat): Chat | undefined {
  const chats = readUnsentChats(shown.scope);
  return chats.find((chat) => !isSameChat(chat, shown)) ?? chats[0];
}

export function saveUnsentChat({ scope, conversationId }: Chat, hasQuestion: boolean): void {
  const chat = { scope, conversationId };
  const others = readUnsentChats(scope).filter((other) => !isSameChat(other, chat));
  const chats = hasQuestion ? [chat, ...others] : others;
  writeDraft(unsentKey(scope), chats.length > 0 ? JSON.stringify(chats) : '');
}

/** A scope must not lead back into a deleted conversation: whatever is asked there would be hidden with it. */
export function leaveDeletedConversation({ scope, conversationId }: Chat): void {
  if (readSelectedConversation(scope) !== conversationId) return;
  saveSelectedConversation({ scope, conversationId: crypto.randomUUID() });
}
