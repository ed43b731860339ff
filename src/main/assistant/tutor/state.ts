import type { AssistantAttachment } from '#contracts/assistant';
import type { Row } from '#contracts/tables';
import type { Locale } from '#messages/text';
import type { RequestContext } from '../../local/request-context.ts';
import type { Model } from '../../model/index.ts';
import type { TutorProgress } from './progress.ts';
import type { EvidenceItem, TutorSources } from './sources.ts';

/** What stays the same through one question to the tutor. */
export interface TutorTurn {
  model: Model;
  context: RequestContext;
  sources: TutorSources;
  progress: TutorProgress;
  /** The language of the answer, or undefined where the model tells it from the question. That of the context is the app's. */
  locale?: Locale;
  document: Row<'documents'>;
  question: string;
  page: number;
  attachment?: AssistantAttachment;
  history: { question: string; answer: string }[];
}

/** What the turn has read so far. */
export interface TutorEvidence {
  items: EvidenceItem[];
  /** What the model is told about its last step. */
  feedback: string;
  /** A turn searches the course at most once. What it finds in the records counts as official. */
  lookup?: { kind: 'materials' | 'records'; hasHits: boolean };
  /** The page ranges that were read in full, such as "3–7". */
  ranges: Set<string>;
}
