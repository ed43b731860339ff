// What becomes of a draft, and how an answer reaches the student.

import { answerFromKnown } from '#core/prompts/assistant/answers';
import type { AssistantToolName } from '#core/prompts/assistant/tools';
import { text } from '#messages/text';
import { type Draft, evidenceContext } from '../answers/context.ts';
import { type Review, verifyDraft } from '../answers/review.ts';
import type { AssistantReply } from '../parts.ts';
import { assistantLimitation, takesQuery, uncitedAssistantLimitation } from '../plan/index.ts';
import { notePreventedRepeat, report, stream } from '../progress.ts';
import {
  clarify,
  type Evidence,
  LAST_ROUND,
  type Outcome,
  type Round,
  resume,
  type Turn,
  widerReach,
} from '../state.ts';

const readingMissing = text(
  'Reading the missing requested material',
  '질문에 필요한 나머지 자료를 확인하고 있어요',
);
const checkingDraft = text('Checking the answer', '답변을 확인하고 있어요');
const resolvingGap = text(
  'Resolving a remaining evidence or answer gap',
  '자료나 답변에서 빠진 부분을 확인하고 있어요',
);
const notVerified = text(
  'I could not verify the requested details reliably against the available saved sources. Please check the original course notice or add the relevant material.',
  '저장된 자료와 답변을 충분히 대조할 수 없었어요. 질문의 대상을 더 구체적으로 알려 주세요.',
);
const sourcesUsed = text('Sources used: {titles}', '사용한 자료: {titles}');
const sourcesChecked = text('Source references checked; answer ready', '출처 확인을 마쳤어요');
const answerReady = text('Answer ready', '답변이 준비됐어요');

/** A draft is accepted, tried again, or replaced by a limitation. It is never shown unaccepted. */
export async function reviewDraft(
  turn: Turn,
  evidence: Evidence,
  round: Round,
  { draft, ...seen }: Draft,
): Promise<Outcome> {
  const { needsMoreEvidence, retrievalQuery: query = '', wantedPages: pages = [] } = draft;
  const mayGoOn = needsMoreEvidence && round.number < LAST_ROUND && (query.trim() || pages.length > 0);
  const search = mayGoOn && searchForGap(turn, evidence, round, { query: query.trim(), pages });
  if (search) return search;

  report(turn, 'validating', checkingDraft);
  turn.timing.modelCalls++;
  const { text, citations, lastSyncedAt } = draft;
  const context = { ...evidenceContext(turn, evidence, round), ...seen };
  const review = await verifyDraft(turn.parts.model, context, { text, citations, lastSyncedAt }, turn.signal);
  if (review.decision === 'accept') return { answer: draft };
  if (review.decision === 'clarify' && review.clarification?.trim()) {
    const supplied = [turn.question, evidence.passages, evidence.tools];
    const question = uncitedAssistantLimitation(review.clarification, notVerified({}, turn), supplied);
    return { answer: clarify(turn, round.plan, question, 'detail') };
  }
  return tryAgain(turn, evidence, round, review) ?? { answer: assistantLimitation(notVerified({}, turn)) };
}

/** Searches for what the draft says is missing, once for each query. */
function searchForGap(
  turn: Turn,
  evidence: Evidence,
  round: Round,
  gap: NonNullable<Evidence['gap']>,
): Outcome | undefined {
  const key = `material-gap:${gap.query}${gap.pages.length ? JSON.stringify(gap.pages) : ''}`;
  if (turn.lookups.keys.has(key)) {
    notePreventedRepeat(turn);
    return undefined;
  }
  turn.lookups.keys.add(key);
  report(turn, 'checking', readingMissing);
  evidence.gap = gap;
  const focus = (evidence.materialQuery ?? turn.question).slice(0, 2500);
  return resume(round, {
    tools: ['search_announcements', 'search_materials'],
    query: `${gap.query}\nInitial focus: ${focus}`.trim(),
  });
}

/**
 * Starts another round only if it has something new: an untried lookup, or the first correction. Where there is nothing
 * left to look up, that is to answer from what is known.
 */
function tryAgain(turn: Turn, evidence: Evidence, round: Round, review: Review): Outcome | undefined {
  const queryOr = (query?: string) => query?.trim() || turn.question.trim();
  const query = queryOr(review.query);
  const wasTried = (tool: AssistantToolName) =>
    turn.lookups.attempted.some(
      (attempt) => attempt.tools.includes(tool) && (!takesQuery(tool) || queryOr(attempt.query) === query),
    );
  if (round.number === LAST_ROUND || review.decision === 'clarify') return undefined;
  const wanted = review.decision === 'retrieve' ? review.tools : [];
  const tools = wanted.filter((tool) => !wasTried(tool));
  const reach = wanted.length && !tools.length ? widerReach(turn, round) : undefined;
  const correction = review.decision === 'revise' ? review.correction?.trim() : answerFromKnown;
  const isLookup = tools.length > 0 || reach !== undefined;
  if (!isLookup && (round.feedback || !correction)) return undefined;
  report(turn, 'checking', resolvingGap);
  if (isLookup) evidence.gap = { query, pages: [] };
  return resume(round, isLookup ? { tools: reach ? wanted : tools, query, reach } : { correction });
}

/** Shows the final answer, and returns what of it is stored. */
export function publish(turn: Turn, answer: AssistantReply): AssistantReply {
  const { text, citations, lastSyncedAt, assistantEvidence, foundFiles, pendingRequest } = answer;
  const titles = [...new Set(citations.map(({ title }) => title))].slice(0, 4).join(', ').slice(0, 400);
  if (citations.length) report(turn, 'retrieved', sourcesUsed, { titles });
  stream(turn, text);
  report(turn, 'validating', citations.length ? sourcesChecked : answerReady);
  return {
    text,
    citations,
    lastSyncedAt,
    ...(assistantEvidence && { assistantEvidence }),
    ...(foundFiles && { foundFiles }),
    ...(pendingRequest && { pendingRequest }),
  };
}
