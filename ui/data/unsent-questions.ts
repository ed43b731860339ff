// What the student has typed in a chat and not sent. It belongs to that chat until it is answered, emptied by hand, or
// taken along to another chat.
import * as z from 'zod/mini';
import { type AssistantScope, assistantChatKey, assistantScopeSchema } from '#contracts/assistant';
import type { Chat } from './conversations.ts';
import { writeDraft } from './drafts.ts';
import { readStored, readStoredJson } from './storage.ts';

const keyOf = ({ scope, conversationId }: Chat) => assistantChatKey(scope, conversationId);
const isSameChat = (one: Chat, other: Chat) => keyOf(one) === keyOf(other);

/** The chats to which "New chat" has led back since the start, and those to which it leads no more. */
const returned = new Set<string>();
const passed = new Set<string>();

const draftKey = (key: string) => `mivex:assistant-draft:${key}` as const;
export const readAssistantDraft = (key: string) => readStored(draftKey(key)) ?? '';

const offeredKey = (key: string) => `mivex:assistant-offered:${key}` as const;
/** What the draft ends with, if the student didn't type it. */
export function readOfferedQuestion(key: string): string {
  const offered = readStored(offeredKey(key)) ?? '';
  return readAssistantDraft(key).endsWith(offered) ? offered : '';
}

export function saveAssistantDraft(key: string, draft: string, offered = draft && readOfferedQuestion(key)) {
  returned.delete(key);
  passed.delete(key);
  writeDraft(draftKey(key), draft);
  writeDraft(offeredKey(key), offered);
}

/** While it is answered, the question stays stored, so that quitting doesn't take it along. */
export function saveSentQuestion(key: string, question: string, offered?: string): void {
  saveAssistantDraft(key, question, offered);
  passed.add(key);
}

const unsentKey = (scope: AssistantScope) =>
  `mivex:assistant-unsent${scope.kind === 'document' ? `:${scope.id}` : ''}` as const;
const chatSchema = z.object({
  scope: assistantScopeSchema,
  conversationId: z.catch(z.optional(z.string()), undefined),
});
/** Earlier versions kept one. */
const unsentSchema = z.union([
  z.array(chatSchema),
  z.pipe(
    chatSchema,
    z.transform((chat) => [chat]),
  ),
]);

const hasQuestion = (chat: Chat) => readAssistantDraft(keyOf(chat)).trim() !== '';

/** The chats without turns that hold a question: no list leads to them. The tutor has its own for each file. */
const readUnsentChats = (scope: AssistantScope): Chat[] =>
  (unsentSchema.safeParse(readStoredJson(unsentKey(scope))).data ?? []).filter(hasQuestion);

/** Called once it is known whether the chat has turns, and whenever its question changes. */
export function noteUnsentChat({ scope, conversationId }: Chat, isNew: boolean): void {
  const chat = { scope, conversationId };
  const others = readUnsentChats(scope).filter((other) => !isSameChat(other, chat));
  const chats = isNew && hasQuestion(chat) ? [chat, ...others] : others;
  writeDraft(unsentKey(scope), chats.length > 0 ? JSON.stringify(chats) : '');
}

/**
 * Where "New chat" leads: from an unsent question always to an empty chat, which undefined stands for, and from elsewhere
 * to a question that was left. Each comes back once: whoever leaves it with "New chat" again finds it after the next start.
 */
export function returnToUnsentChat(shown: Chat): Chat | undefined {
  if (hasQuestion(shown)) {
    if (returned.has(keyOf(shown))) passed.add(keyOf(shown));
    return undefined;
  }
  const chat = readUnsentChats(shown.scope).find((left) => !passed.has(keyOf(left)));
  if (chat) returned.add(keyOf(chat));
  return chat;
}

/** To a new chat, which takes the place of this one. */
export function takeQuestionAlong(from: Chat, to: Chat): void {
  const question = readAssistantDraft(keyOf(from));
  if (!question) return;
  saveAssistantDraft(keyOf(to), question, readOfferedQuestion(keyOf(from)));
  noteUnsentChat(to, true);
  saveAssistantDraft(keyOf(from), '');
}
