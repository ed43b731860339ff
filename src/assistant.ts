import * as z from 'zod/mini';
import { text } from '#messages/text';
import type { FailureCode } from './failures.ts';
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

/** Names one conversation in the database. */
export const assistantConversationKey = (scope: AssistantScope, conversationId?: string) =>
  conversationId ? `${assistantScopeKey(scope)}:${conversationId}` : assistantScopeKey(scope);

/** Names one conversation, in progress notices and in the page. */
export const assistantChatKey = (scope: AssistantScope, conversationId?: string) =>
  `${assistantScopeKey(scope)}:${conversationId ?? 'default'}`;

const visible = /[^\s\p{Default_Ignorable_Code_Point}]/u;
/** A control character is mostly what is left of a formula's backslash, as in "\frac". */
export const unreadable = /\p{Surrogate}|(?![\t\n\r])\p{Control}/u;
const isQuestion = (question: string) => question.length <= 4000 && visible.test(question);

/** What can't be read in a pasted question becomes a space. */
const withoutUnreadable = (question: string) => question.replace(new RegExp(unreadable, 'gu'), ' ');

export const assistantQuestionSchema = z
  .string()
  .check(
    z.overwrite(withoutUnreadable),
    z.refine(isQuestion, 'questionInvalid' satisfies FailureCode),
    z.trim(),
  );

export const assistantAttachmentSchema = z.strictObject({
  page: integerOf(1, 10_000),
  dataUrl: textOf(0, 8_000_000).check(z.regex(/^data:image\/(?:png|jpeg);base64,[A-Za-z0-9+/=]+$/)),
});

const label = trimmedTextOf(1, 180);
const labels = z.array(label).check(z.minLength(1), z.maxLength(24));
const allContents = z.optional(z.boolean());

/** Which saved files a request is about. */
export const assistantMaterialCoverage = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('named'),
    titles: labels,
    sourceIds: z.optional(labels),
    physicalPage: z.optional(integerOf(1, 10_000)),
    printedPage: z.optional(label),
    allContents,
  }),
  z.object({
    kind: z.literal('subset'),
    criteria: label,
    count: z.optional(z.int().check(z.positive())),
    allContents,
  }),
  z.object({ kind: z.literal('all_saved'), titleFilter: z.optional(label), allContents }),
  z.object({
    kind: z.literal('exam'),
    exam: label,
    scopeOnly: z.optional(z.boolean()),
    /** Whether the question is what to study, which has an answer also where no scope is announced. */
    toStudy: z.optional(z.boolean()),
    /** What may or may not belong to the exam, if that is the question. */
    topic: z.optional(label),
  }),
  z.object({
    kind: z.literal('literal_scan'),
    phrase: label,
    titleFilter: z.optional(label),
    operation: z.enum(['list', 'count', 'exists']),
  }),
]);

export const assistantClarificationDetail = z.enum([
  'course',
  'material',
  'page',
  'deliverable',
  'record',
  'detail',
]);

/** A request that waits for the student's reply to a question back. */
export const assistantPendingRequest = z.object({
  task: trimmedTextOf(1, 4000),
  missing: assistantClarificationDetail,
  courseIds: listOf(z.guid(), 20),
  coverage: z.optional(assistantMaterialCoverage),
});

const conversationId = z.optional(z.guid());
const attachment = z.optional(assistantAttachmentSchema);
const assistantScope = assistantScopeSchema.check(
  z.refine(({ kind }) => kind !== 'document', 'documentHasTutor' satisfies FailureCode),
);
const conversation = { scope: assistantScope, conversationId };

export const assistantRequestSchema = z.discriminatedUnion('action', [
  z.strictObject({ action: z.literal('history'), ...conversation }),
  z.strictObject({
    action: z.literal('list'),
    scope: z.optional(assistantScope),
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
    question: assistantQuestionSchema,
    locale: localeSchema,
    page: z.optional(integerOf(1, 10_000)),
    attachment,
  }),
]);

export type AssistantAttachment = z.infer<typeof assistantAttachmentSchema>;
export type AssistantMaterialCoverage = z.infer<typeof assistantMaterialCoverage>;
export type AssistantPendingRequest = z.infer<typeof assistantPendingRequest>;
export type AssistantRequest = z.infer<typeof assistantRequestSchema>;
export type TutorRequest = z.infer<typeof tutorRequestSchema>;

export const assistantPlanningStatus = text(
  'Understanding your question and selected context',
  '질문과 선택한 범위를 확인하고 있어요',
);

export const tutorStatusCopy = {
  drafting: text('Drafting Response…', '답변을 작성하는 중…'),
  validating: text('Checking sources…', '출처를 확인하는 중…'),
  revising: text('Revising Response…', '답변을 수정하는 중…'),
};

export interface AssistantCitation {
  /** "document:", "local:", "announcement:" or "syllabus:" and an id, or the bare id of an LMS record. */
  sourceId: string;
  title: string;
  /** For an LMS record, its link into the app. */
  url?: string;
  excerpt?: string;
  /** The position in the PDF, from 1; never the number printed on the page. */
  page?: number;
}

export interface AssistantAnswerRecord {
  /** Markdown, with `[n]` for the citations. */
  text: string;
  citations: AssistantCitation[];
  lastSyncedAt: string | null;
  /** Present when only a part of the request, or none of it, could be verified. */
  assistantEvidence?: 'partial' | 'unavailable';
  /** Of a list of files: how many were found. The citations are those that it lists. */
  foundFiles?: number;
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
  pendingRequest?: AssistantPendingRequest;
}

export interface ConversationListEntry {
  /** Absent for a scope's default conversation. */
  id?: string;
  title: string;
  scope: AssistantScope;
  /** The name of the scope. */
  label: string;
  createdAt: string;
  updatedAt: string;
  pinned: boolean;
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
