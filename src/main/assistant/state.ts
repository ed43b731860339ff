// The three records of an answer: a Turn for each question, Evidence that grows, and a Round for each try.
import {
  type AssistantActivityEntry,
  type AssistantAnswerRecord,
  type AssistantPendingRequest,
  type AssistantScope,
  assistantPendingRequest,
} from '#contracts/assistant';
import type { AssistantToolName } from '#core/prompts/assistant/tools';
import type { Locale } from '#messages/text';
import { cutText } from '#shared/plain-words';
import type { AssistantParts, AssistantQuestion, AssistantReply } from './parts.ts';
import { type AssistantPlan, resolvedCoverage, takesQuery } from './plan/index.ts';
import {
  type AnnotationEvidence,
  type AssistantFacts,
  type AssistantSource,
  type assistantAnnouncements,
  type assistantSchedule,
  type EvidencePassage,
  type OriginalPageBundle,
  readableCourses,
} from './sources/index.ts';

export const LAST_ROUND = 2;

/** One question. Each part of a question gets a copy with its own question, lookups and timing. */
export interface Turn extends AssistantQuestion {
  parts: AssistantParts;
  /** The language of the answer. */
  locale: Locale;
  /** Until the planner has read the question, that language is a guess. */
  isLanguageOpen: boolean;
  /** The language of the app, in which progress is reported. */
  uiLocale: Locale;
  /** On the clock of `performance.now()`. */
  started: number;
  /** The courses that may be read. */
  selection: AssistantFacts;
  /** The courses that may be named. */
  catalogue: { id: string; title: string; inSelectedScope: boolean }[];
  /** The last turns, as models are shown them. */
  history: object[];
  /** What the last answers cited. */
  previousSources: ReadonlySet<string>;
  /** What the last answer asked the student about. */
  pending: AssistantPendingRequest | undefined;
  /** Of one of several questions that were asked at once: the answers to those that it depends on. */
  prerequisites?: AssistantAnswerRecord[];
  activity: AssistantActivityEntry[];
  /** Once a shown text was taken back, nothing more is shown before the answer is final. */
  preview: { shown: string; isRepaired: boolean };
  timing: Timing;
  lookups: Lookups;
  caches: {
    records: Map<string, unknown>;
    sources: Map<string, AssistantSource[]>;
    pages: Map<string, OriginalPageBundle[]>;
  };
}

interface Timing {
  route: 'planned' | 'mixed';
  rounds: number;
  /** Without the calls that a coverage makes. */
  modelCalls: number;
  prepareMs?: number;
  plannerMs?: number;
  firstTextMs?: number;
  retrievalMs?: number;
  toolMs?: number;
  courseContext?: string;
  evidence?: string;
  tools?: string;
  reviewRevision?: 1;
  preventedRepeat?: number;
}

/** What was read so far, so that no later round asks for it again. */
interface Lookups {
  keys: Set<string>;
  attempted: { tools: AssistantToolName[]; query: string | undefined }[];
  events: { tool: string; durationMs: number; cacheHit: boolean; round: number }[];
}

/** What the rounds of one question have found. */
export interface Evidence {
  /** As the models get them. */
  tools: {
    read_courses?: AssistantFacts;
    read_schedule?: Omit<ReturnType<typeof assistantSchedule>, 'events' | 'assignments'> & {
      events: object[];
      assignments?: object;
    };
    read_assignments?: object;
    search_announcements?: ReturnType<typeof assistantAnnouncements>;
    find_files?: object;
    read_annotations?: object;
    exam_coverage?: object;
  };
  passages: EvidencePassage[];
  annotations?: AnnotationEvidence;
  /** Once materials were read, every later round answers from them too. */
  materialQuery?: string;
  originalWanted?: boolean;
  /** What the last draft or its review lacked: in words, and the pages that it wants to see. */
  gap?: { query: string; pages: { sourceId: string; pages: number[] }[] };
}

/** What a round is started with. */
export interface Step {
  plan: AssistantPlan;
  /** What the reviewer found wrong with the previous draft. */
  feedback?: string;
}

export interface Round extends Step {
  number: number;
  started: number;
  tools: ReadonlySet<AssistantToolName>;
  /** Those of the tools that haven't run yet for these courses and this query. */
  pending: ReadonlySet<AssistantToolName>;
  /** The courses that the plan names; none means all of the selection. */
  courseIds: string[];
  /** The turn's scope, or the one course that the plan names. */
  scope: AssistantScope;
  /** The selection, narrowed to those courses. */
  facts: AssistantFacts;
}

/** How a round ends: with what the student gets, or with one more round. */
export type Outcome = { answer: AssistantReply } | { next: Step };

export const newTiming = (): Timing => ({ route: 'planned', rounds: 1, modelCalls: 0 });
export const newLookups = (): Lookups => ({ keys: new Set(), attempted: [], events: [] });

export const isSelected = ({ selection }: Turn, courseId: string) =>
  readableCourses(selection).some(({ id }) => id === courseId);

/** The words by which saved titles are ranked: a short follow-up borrows those of the question before. */
export const discoveryQuery = ({ question, pending, turns }: Turn) =>
  `${question} ${pending?.task ?? turns.at(-1)?.question ?? ''}`;

export const queryOf = (turn: Turn, plan: AssistantPlan) => plan.fileQuery?.trim() || turn.question;

/** The same for two lookups that would find the same. */
export const lookupKey = (tool: AssistantToolName, round: Pick<Round, 'facts' | 'plan'>, query: string) =>
  JSON.stringify([
    tool,
    readableCourses(round.facts)
      .map(({ id }) => id)
      .sort(),
    (tool === 'read_schedule' && round.plan.schedule) || null,
    takesQuery(tool) ? query : null,
  ]);

/** Starts another round, with other tools and another query, or with the same ones and a correction. */
export function resume(
  { plan, tools }: Round,
  step: { tools?: AssistantToolName[]; query?: string; correction?: string; reach?: Partial<AssistantPlan> },
): Outcome {
  const changes = { tools: step.tools ?? [...tools], fileQuery: step.query || plan.fileQuery, answer: '' };
  return { next: { plan: { ...plan, ...changes, ...step.reach }, feedback: step.correction } };
}

/**
 * What a lookup lacks although it has run can stand only in what it left out: other courses, or days outside its range.
 * Undefined when it left out nothing.
 */
export function widerReach(
  { selection }: Turn,
  { plan, courseIds }: Round,
): Partial<AssistantPlan> | undefined {
  const { from, to, exclusiveKind, explicitStatus } = plan.schedule ?? {};
  const leavesOutCourses = courseIds.length > 0 && courseIds.length < readableCourses(selection).length;
  const isFiltered = Boolean(from || to || exclusiveKind || explicitStatus);
  return leavesOutCourses || isFiltered ? { courseIds: [], schedule: undefined } : undefined;
}

/** Turns an answer into a question to the student, whose reply continues the task. */
export function clarify(
  turn: Turn,
  plan: AssistantPlan,
  answer: AssistantAnswerRecord,
  missing: AssistantPendingRequest['missing'],
): AssistantReply {
  const referenced = plan.courseContext.referencedCourseIds;
  const { data: pendingRequest } = assistantPendingRequest.safeParse({
    // The planner's own words for a reply may leave out what it is a reply to.
    task:
      (!(turn.pending && plan.continueRequest) && plan.clarification?.task) ||
      cutText(turn.question.trim(), 0, 4000),
    missing,
    courseIds: [...new Set(plan.courseIds?.length ? plan.courseIds : referenced)].filter((id) =>
      isSelected(turn, id),
    ),
    coverage: resolvedCoverage(plan),
  });
  return pendingRequest ? { ...answer, pendingRequest } : answer;
}
