import * as z from 'zod/mini';
import { text } from '#messages/text';
import { integerOf, listOf, localeSchema, textOf, trimmedTextOf } from './fields.ts';

const documentScopeSchema = z.strictObject({ kind: z.literal('document'), id: z.guid() });

export const assistantScopeSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('semester'),
    term: z.string().check(z.regex(/^\d{4}-(?:spring|summer|fall|winter)$/)),
  }),
  z.strictObject({ kind: z.literal('course'), id: z.guid() }),
  z.strictObject({ kind: z.literal('folder'), id: z.guid() }),
  documentScopeSchema,
]);

export type AssistantScope = z.infer<typeof assistantScopeSchema>;

export const assistantScopeKey = (scope: AssistantScope) =>
  `${scope.kind}:${scope.kind === 'semester' ? scope.term : scope.id}`;

/** Names one conversation, in progress notices and in the page. */
export const assistantChatKey = (scope: AssistantScope, conversationId?: string) =>
  `${assistantScopeKey(scope)}:${conversationId ?? 'default'}`;

const visible = /[^\s\p{Default_Ignorable_Code_Point}]/u;
const unreadable = /\p{Surrogate}|(?![\t\n\r])\p{Control}/u;
const isQuestion = (question: string) =>
  question.length <= 4000 && visible.test(question) && !unreadable.test(question.trim());

export const assistantQuestionSchema = z
  .string()
  .check(z.refine(isQuestion, 'Enter a valid question.'), z.trim());

export const assistantAttachmentSchema = z.strictObject({
  page: integerOf(1, 10_000),
  dataUrl: textOf(0, 8_000_000).check(z.regex(/^data:image\/(?:png|jpeg);base64,[A-Za-z0-9+/=]+$/)),
});

const conversationId = z.optional(z.guid());
const attachment = z.optional(assistantAttachmentSchema);
const conversation = { scope: assistantScopeSchema, conversationId };

export const assistantRequestSchema = z.discriminatedUnion('action', [
  z.strictObject({ action: z.literal('history'), ...conversation }),
  z.strictObject({
    action: z.literal('list'),
    scope: z.optional(assistantScopeSchema),
    query: z.optional(textOf(0, 200)),
  }),
  z.strictObject({
    action: z.literal('update'),
    ...conversation,
    title: z.optional(trimmedTextOf(1, 100)),
    pinned: z.optional(z.boolean()),
    deleted: z.optional(z.boolean()),
  }),
  z.strictObject({ action: z.literal('cancel'), ...conversation }),
  z.strictObject({
    action: z.literal('ask'),
    ...conversation,
    requestId: z.optional(z.guid()),
    question: assistantQuestionSchema,
    locale: localeSchema,
    attachment,
    sourceScopes: z.optional(listOf(assistantScopeSchema, 8)),
  }),
]);

const documentConversation = { scope: documentScopeSchema, conversationId };

export const tutorRequestSchema = z.discriminatedUnion('action', [
  z.strictObject({ action: z.literal('history'), ...documentConversation }),
  z.strictObject({ action: z.literal('list'), ...documentConversation }),
  z.strictObject({ action: z.literal('cancel'), ...documentConversation }),
  z.strictObject({
    action: z.literal('ask'),
    ...documentConversation,
    requestId: z.guid(),
    question: trimmedTextOf(1, 4000),
    locale: localeSchema,
    page: z.optional(integerOf(1, 10_000)),
    attachment,
  }),
]);

export type AssistantAttachment = z.infer<typeof assistantAttachmentSchema>;
export type AssistantRequest = z.infer<typeof assistantRequestSchema>;
export type TutorRequest = z.infer<typeof tutorRequestSchema>;

export const assistantReplyFailure = text(
  'Could not finish the response. Your question is still here; try sending it again.',
  '답변을 완료하지 못했어요. 질문은 그대로 남아 있으니 다시 보내세요.',
);

export interface AssistantCitation {
  sourceId: string;
  title: string;
  url?: string;
  excerpt?: string;
  page?: number;
}

export interface AssistantAnswerRecord {
  /** Markdown, with `[n]` for the citations. */
  text: string;
  citations: AssistantCitation[];
  lastSyncedAt: string | null;
}

export interface AssistantActivityEntry {
  id: string;
  kind: 'planning' | 'checking' | 'retrieved' | 'revising' | 'validating';
  text: string;
  elapsedMs?: number;
}

export interface AssistantTurnRecord {
  id: string;
  question: string;
  answer: AssistantAnswerRecord;
  activity?: AssistantActivityEntry[];
}

export interface ConversationListEntry {
  /** Absent for a scope's default conversation. */
  id?: string;
  title: string;
  scope?: AssistantScope;
  label?: string;
}

export interface AssistantProgressEvent {
  requestId: string;
  key: string;
  text: string;
  activity?: AssistantActivityEntry[];
}

export interface TutorAnswers {
  history: AssistantTurnRecord[];
  list: ConversationListEntry[];
  cancel: never[];
  ask: AssistantTurnRecord[];
}

export interface AssistantAnswers extends TutorAnswers {
  update: never[];
}
