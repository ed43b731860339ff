// The road of a question: plan → gates → tools or coverage → draft → review, in at most three rounds.
import { draftFromAnnotations } from '../answers/annotations.ts';
import { answerInGeneral } from '../answers/general.ts';
import { draftFromMaterials } from '../answers/materials.ts';
import { draftFromRecords } from '../answers/records.ts';
import { answerWithCoverage, coverageOfBook } from '../coverage/index.ts';
import type { AssistantParts, AssistantQuestion, AssistantReply } from '../parts.ts';
import {
  type AssistantPlan,
  isAnnotationsOnly,
  readsMaterials,
  resolvedCoverage,
  safetyAnswer,
  urgentSafetyOf,
} from '../plan/index.ts';
import { type Evidence, type Outcome, queryOf, type Round, type Step, type Turn } from '../state.ts';
import { publish, reviewDraft } from './finish.ts';
import { answerAboutPrior, continuePending } from './follow-ups.ts';
import { openRound, withTurn } from './frame.ts';
import { fixedAnswer } from './gates.ts';
import { answerParts } from './multipart.ts';
import { planQuestion } from './planner.ts';
import { beginLookups, runTools } from './tools.ts';

/** Answers one question of a conversation. Nothing is returned, or shown as final, before it is checked. */
export function answerWithTools(parts: AssistantParts, asked: AssistantQuestion): Promise<AssistantReply> {
  return withTurn(parts, asked, async (turn) => {
    const plan = await planQuestion(turn);
    const urgent = urgentSafetyOf(plan);
    if (urgent) return publish(turn, safetyAnswer(urgent, turn.locale));
    if (plan.parts.length) return publish(turn, await answerParts(turn, plan, answerQuestion));
    const task = await continuePending(turn, plan);
    return answerQuestion({ ...turn, question: task.question }, task.plan);
  });
}

/** It ends, because nothing asks for a round after `LAST_ROUND`. */
async function answerQuestion(turn: Turn, plan: AssistantPlan): Promise<AssistantReply> {
  const evidence: Evidence = { tools: {}, passages: [] };
  let step: Step = { plan };
  for (let number = 0; ; number++) {
    const outcome = await runRound(turn, evidence, openRound(turn, number, step));
    if ('answer' in outcome) return publish(turn, outcome.answer);
    step = outcome.next;
  }
}

async function runRound(turn: Turn, evidence: Evidence, round: Round): Promise<Outcome> {
  const { plan } = round;
  const fixed = fixedAnswer(turn, plan);
  if (fixed) return { answer: fixed };
  if (plan.prior) return { answer: await answerAboutPrior(turn, round, plan.prior) };
  if (!round.tools.size) return { answer: await answerInGeneral(turn, round) };

  beginLookups(turn, round);
  const coverage = resolvedCoverage(plan) ?? (await coverageOfBook(turn, round));
  if (coverage && !isAnnotationsOnly(plan)) return answerWithCoverage(turn, evidence, round, coverage);
  const written = (await runTools(turn, evidence, round)) ?? (await writeDraft(turn, evidence, round));
  return 'draft' in written ? reviewDraft(turn, evidence, round, written) : written;
}

function writeDraft(turn: Turn, evidence: Evidence, round: Round) {
  const { annotations, materialQuery } = evidence;
  // A correction makes the same search run again.
  const searches = readsMaterials(round.feedback ? round.tools : round.pending);
  const query = searches ? queryOf(turn, round.plan) : materialQuery;
  if (query !== undefined) return draftFromMaterials(turn, evidence, round, query);
  return annotations ? draftFromAnnotations(turn, evidence, round) : draftFromRecords(turn, evidence, round);
}
