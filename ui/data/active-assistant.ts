import * as z from 'zod/mini';
import { type AssistantScope, assistantScopeKey, assistantScopeSchema } from '#contracts/assistant';
import { readStored, readStoredJson, writeStored } from './storage.ts';

/** The conversation that the assistant shows. */
export interface ActiveAssistant {
  scope: AssistantScope;
  label: string;
  /** Absent for the scope's default conversation. */
  conversationId?: string;
  title?: string;
  /** Waits to be put into the question field. */
  question?: string;
  /** A new one starts the panel afresh. */
  requestId?: string;
}

const activeKey = 'mivex:assistant-active';
const selectedKey = (scope: AssistantScope) => `mivex:assistant-selected:${assistantScopeKey(scope)}`;

const textOrNone = z.catch(z.optional(z.string()), undefined);
const storedSchema = z.object({
  scope: assistantScopeSchema,
  label: z.string(),
  conversationId: textOrNone,
  title: textOrNone,
});

export function readActiveAssistant(): ActiveAssistant | undefined {
  const stored = storedSchema.safeParse(readStoredJson(activeKey)).data;
  if (!stored) return undefined;
  return {
    ...stored,
    conversationId: stored.conversationId ?? (readStored(selectedKey(stored.scope)) || undefined),
  };
}

export function saveActiveAssistant({ scope, label, conversationId, title }: ActiveAssistant): void {
  writeStored(activeKey, JSON.stringify({ scope, label, conversationId, title }));
}

export function saveSelectedConversation({ scope, conversationId = '' }: ActiveAssistant): void {
  writeStored(selectedKey(scope), conversationId);
}
