import type {
  AssistantActivityEntry,
  AssistantAnswerRecord,
  AssistantAttachment,
  AssistantPendingRequest,
  AssistantScope,
  AssistantTurnRecord,
} from '#contracts/assistant';
import type { Locale } from '#messages/text';
import type { Model } from '../model/index.ts';
import type { SourceParts } from './sources/index.ts';

/** What the assistant and the tutor are handed. */
export interface AssistantParts extends SourceParts {
  model: Model;
}

/** One question to the course assistant, with the conversation so far. */
export interface AssistantQuestion {
  scope: AssistantScope;
  question: string;
  /** The language of the app. That of the answer follows from the question. */
  locale: Locale;
  signal: AbortSignal;
  /** Oldest first. */
  turns: AssistantTurnRecord[];
  attachment?: AssistantAttachment;
  /** Narrows which saved files may be read. */
  sourceScopes?: AssistantScope[];
  /** The whole text so far. An empty one takes the preview back. */
  onText?(text: string): void;
  /** The whole list, after each new entry. */
  onActivity?(activity: AssistantActivityEntry[]): void;
}

export interface AssistantReply extends AssistantAnswerRecord {
  pendingRequest?: AssistantPendingRequest;
}
