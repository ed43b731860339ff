import * as z from 'zod';
import { Failure } from '#contracts/failures';
import { answerFromKnown, recordAnswerInstruction } from '#core/prompts/assistant/answers';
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
  widerReach,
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
  const first = await writeChecked(turn, evidence, round);
  if (first.next) return first.next;
  if (wantsRetrieval(first.draft, round)) notePreventedRepeat(turn);
  const { draft, cited } = first.cited ? first : await writeChecked(turn, evidence, round, true);
  if (!cited) throw new Failure('noFurtherLookup', { locale: turn.locale });
  report(turn, 'validating', checkingReferences);
  const answer = { ...cited, lastSyncedAt: null };
  if (draft.decision === 'answer') return { draft: answer };
  const open = { ...answer, assistantEvidence: 'unavailable' } as const;
  return { draft: draft.decision === 'clarify' ? clarify(turn, round.plan, open, 'detail') : open };
}

/** A draft that is empty, but leads to no further lookup, has nothing cited. */
function writeChecked(turn: Turn, evidence: Evidence, round: Round, isLast = false) {
  const check = (draft: RecordDraft) => {
    const next = isLast ? undefined : furtherLookup(turn, round, draft);
    return { draft, next, cited: next || !draft.text.trim() ? undefined : cite(turn, evidence, draft) };
  };
  return withCitationRepair((repair) => write(turn, evidence, round, { repair, isLast }), check, turn.signal);
}

async function write(
  turn: Turn,
  evidence: Evidence,
  round: Round,
  { repair: citationRepair, isLast }: { repair: string | undefined; isLast: boolean },
) {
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
      answerNow: isLast ? answerFromKnown : undefined,
      question: turn.question,
      history: turn.history,
      prerequisites: turn.prerequisites,
      informationNeeds: round.plan.informationNeeds,
      courseContext: round.plan.courseContext,
      tools,
      passages,
      available,
      attempted,
      roundsRemaining: isLast ? 0 : roundsRemaining,
      sourceRegistry: registryEntries(createSourceRegistry(tools)),
      now: seoulIso(),
      timeZone: SEOUL_TIME_ZONE,
    }),
  });
  return object;
}

const wantsRetrieval = ({ decision, gap }: RecordDraft, round: Round) =>
  decision === 'retrieve' && Boolean(gap?.trim()) && round.number < LAST_ROUND;

function furtherLookup(turn: Turn, round: Round, draft: RecordDraft): Outcome | undefined {
  if (!wantsRetrieval(draft, round)) return undefined;
  const query = draft.query?.trim();
  const wanted = [...new Set(draft.tools)];
  const fresh = wanted.filter(
    (tool) => !turn.lookups.keys.has(lookupKey(tool, round, query || queryOf(turn, round.plan))),
  );
  if (fresh.length) return resume(round, { tools: fresh, query });
  const reach = wanted.length ? widerReach(turn, round) : undefined;
  return reach && resume(round, { tools: wanted, query, reach });
}

function cite({ question }: Turn, { tools, passages }: Evidence, draft: RecordDraft) {
  const citations = announcementCitations(draft.announcementIds ?? [], tools, draft.text);
  return {
    text: formatAssistantCitations(draft.text, citations, {}, [question, tools, passages]),
    citations,
  };
}
