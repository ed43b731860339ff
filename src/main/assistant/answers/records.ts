import * as z from 'zod';
import { Failure } from '#contracts/failures';
import { recordAnswerInstruction } from '#core/prompts/assistant/answers';
import { text } from '#messages/text';
import { SEOUL_TIME_ZONE, seoulIso } from '#shared/seoul';
import {
  announcementCitations,
  createSourceRegistry,
  formatAssistantCitations,
  registryEntries,
  withCitationRepair,
} from '../citations/index.ts';
import { notePreventedRepeat, noteToolTime, report } from '../progress.ts';
import {
  clarify,
  type Evidence,
  LAST_ROUND,
  lookupKey,
  type Outcome,
  queryOf,
  type Round,
  resume,
  type Turn,
} from '../state.ts';
import { type Draft, evidenceContext } from './context.ts';
import { evidenceToolSchema } from './review.ts';

const correctingReference = text(
  'Correcting a source reference before showing the answer',
  '답변을 표시하기 전에 출처를 수정하고 있어요',
);
const checkingReferences = text(
  'Checking the answer against its source references',
  '답변의 출처를 확인하고 있어요',
);

const recordDraftSchema = z.object({
  decision: z.enum(['answer', 'retrieve', 'clarify', 'unavailable']).default('answer'),
  tools: z.array(evidenceToolSchema).max(8).default([]),
  query: z.string().max(1000).optional(),
  gap: z.string().max(600).optional(),
  text: z.string().max(20_000),
  announcementIds: z.array(z.string()).max(10).optional(),
});

type RecordDraft = z.infer<typeof recordDraftSchema>;

/** From the payloads of the record tools. The model answers, or names what it lacks for the next round. */
export async function draftFromRecords(
  turn: Turn,
  evidence: Evidence,
  round: Round,
): Promise<Draft | Outcome> {
  noteToolTime(turn, round);
  const check = (draft: RecordDraft) => {
    const freshTools = freshRetrievalTools(turn, round, draft);
    return freshTools.length ? { draft, freshTools } : { draft, cited: cite(turn, evidence, draft) };
  };
  const { draft, freshTools, cited } = await withCitationRepair(
    (repair) => write(turn, evidence, round, repair),
    check,
    turn.signal,
  );
  if (!cited) return resume(round, { tools: freshTools, query: draft.query?.trim() });

  if (wantsRetrieval(draft, round)) notePreventedRepeat(turn);
  report(turn, 'validating', checkingReferences);
  const answer = { ...cited, lastSyncedAt: null };
  if (draft.decision === 'answer') return { draft: answer };
  const open = { ...answer, assistantEvidence: 'unavailable' } as const;
  return { draft: draft.decision === 'clarify' ? clarify(turn, round.plan, open, 'detail') : open };
}

async function write(turn: Turn, evidence: Evidence, round: Round, citationRepair?: string) {
  turn.timing.modelCalls++;
  if (citationRepair) report(turn, 'validating', correctingReference);
  const { tools, passages, available, attempted, roundsRemaining } = evidenceContext(turn, evidence, round);
  const { object } = await turn.parts.model.generateObject({
    schema: recordDraftSchema,
    telemetryLabel: 'answer-or-retrieve',
    system: recordAnswerInstruction(turn.locale),
    prompt: JSON.stringify({
      citationRepair,
      verificationFeedback: round.feedback,
      question: turn.question,
      history: turn.history,
      prerequisites: turn.prerequisites,
      informationNeeds: round.plan.informationNeeds,
      courseContext: round.plan.courseContext,
      tools,
      passages,
      available,
      attempted,
      roundsRemaining,
      sourceRegistry: registryEntries(createSourceRegistry(tools)),
      now: seoulIso(),
      timeZone: SEOUL_TIME_ZONE,
    }),
  });
  return object;
}

const wantsRetrieval = ({ decision, gap }: RecordDraft, round: Round) =>
  decision === 'retrieve' && Boolean(gap?.trim()) && round.number < LAST_ROUND;

function freshRetrievalTools(turn: Turn, round: Round, draft: RecordDraft) {
  if (!wantsRetrieval(draft, round)) return [];
  const query = draft.query?.trim() || queryOf(turn, round.plan);
  return [...new Set(draft.tools)].filter((tool) => !turn.lookups.keys.has(lookupKey(tool, round, query)));
}

function cite({ question, locale }: Turn, { tools, passages }: Evidence, draft: RecordDraft) {
  if (!draft.text.trim()) throw new Failure('noFurtherLookup', { locale });
  const citations = announcementCitations(draft.announcementIds ?? [], tools, draft.text);
  return {
    text: formatAssistantCitations(draft.text, citations, {}, [question, tools, passages]),
    citations,
  };
}
