import * as z from 'zod/mini';
import { type AssistantScope, assistantScopeKey, assistantScopeSchema } from '#contracts/assistant';
import type { Chat } from './conversations.ts';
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

/** A scope must not lead back into a deleted conversation: whatever is asked there would be hidden with it. */
export function leaveDeletedConversation({ scope, conversationId }: Chat): void {
  if (readSelectedConversation(scope) !== conversationId) return;
  saveSelectedConversation({ scope, conversationId: crypto.randomUUID() });
}
