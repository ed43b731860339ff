import * as z from 'zod';
import type { AssistantAnswerRecord } from '#contracts/assistant';
import { generalAnswerInstruction } from '#core/prompts/assistant/answers';
import { SEOUL_TIME_ZONE, seoulIso } from '#shared/seoul';
import { formatAssistantCitations, generalAnswerPreview, withCitationRepair } from '../citations/index.ts';
import { publishPreview, stopPreview } from '../progress.ts';
import type { Round, Turn } from '../state.ts';

const generalAnswerSchema = z.object({ text: z.string().min(1).max(20_000) });

/** For a question that needs no saved evidence. Mostly the planner has answered it already. */
export async function answerInGeneral(turn: Turn, { plan, feedback }: Round): Promise<AssistantAnswerRecord> {
  const { question, history, prerequisites } = turn;

  async function write(citationRepair?: string): Promise<string> {
    if (!citationRepair && !feedback && plan.answer.trim()) return plan.answer;
    turn.timing.modelCalls++;
    if (citationRepair) stopPreview(turn);
    const { object } = await turn.parts.model.generateObject({
      schema: generalAnswerSchema,
      telemetryLabel: 'general-answer',
      system: generalAnswerInstruction(turn.locale),
      prompt: JSON.stringify({
        question,
        history,
        prerequisites,
        citationRepair,
        verificationFeedback: feedback,
        now: seoulIso(),
        timeZone: SEOUL_TIME_ZONE,
      }),
      onText: (soFar) => publishPreview(turn, generalAnswerPreview(soFar)),
    });
    return object.text;
  }

  // Earlier answers hold words of others, whose addresses may be repeated but not built upon.
  const earlier = turn.turns.map((one) => [one.question, one.answer.text]);
  const isAlone = !prerequisites?.length && !earlier.length;
  const supplied = isAlone ? undefined : [question, prerequisites, earlier];
  const check = (written: string) => formatAssistantCitations(written, [], {}, supplied);
  return { text: await withCitationRepair(write, check, turn.signal), citations: [], lastSyncedAt: null };
}
