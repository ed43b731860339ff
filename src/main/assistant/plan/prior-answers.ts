// Questions about an earlier answer of the conversation: where a claim came from, or the same in other words.
import * as z from 'zod';
import type { AssistantAnswerRecord, AssistantTurnRecord } from '#contracts/assistant';
import { type Locale, text } from '#messages/text';
import { plainTitle } from '#shared/answer-literals';
import { formatAssistantCitations } from '../citations/index.ts';
import { assistantLimitation } from './limitation.ts';

export const assistantPrior = z.object({
  turnId: z.string().min(1).max(100),
  kind: z.enum(['source', 'edit']),
  citationNumbers: z.array(z.int().min(1).max(120)).max(120).optional(),
});

export type AssistantPrior = z.infer<typeof assistantPrior>;

const whichClaim = text(
  'Which claim would you like me to trace to its source?',
  '어느 문장의 출처를 확인할까요?',
);
const onPage = text(', page {page}', ', {page}페이지');

export function historicalSources(
  { answer }: AssistantTurnRecord,
  { citationNumbers = [] }: AssistantPrior,
  locale: Locale,
): AssistantAnswerRecord {
  const isOnlySource = !citationNumbers.length && answer.citations.length === 1;
  const numbers = isOnlySource ? [1] : [...new Set(citationNumbers)];
  const citations = numbers.flatMap((number) => answer.citations[number - 1] ?? []);
  if (!numbers.length || citations.length < numbers.length)
    return assistantLimitation(whichClaim({}, { locale }));
  const lines = citations.map(
    ({ title, page }, index) =>
      `- ${plainTitle(title)}${page ? onPage({ page }, { locale }) : ''} [${index + 1}]`,
  );
  return { text: lines.join('\n'), citations, lastSyncedAt: answer.lastSyncedAt };
}

/** The new wording of a checked answer gains no link and no page button. */
export function reworded(written: string, { text, citations }: AssistantAnswerRecord): string {
  const withCheckedPages = written.replace(/\[([^\][]*)\](\(slide:\d+\))/g, (link, label, target) =>
    text.includes(target) ? link : label,
  );
  return formatAssistantCitations(withCheckedPages, citations, undefined, [text]);
}

/** The student's own change of an answer keeps all its sources. */
export function historicalEdit(
  written: string,
  { answer }: Pick<AssistantTurnRecord, 'answer'>,
): AssistantAnswerRecord {
  const { citations, lastSyncedAt } = answer;
  const edited = reworded(written, answer);
  const dropped = citations.map((_, index) => `[${index + 1}]`).filter((marker) => !edited.includes(marker));
  return { text: `${edited}\n\n${dropped.join(' ')}`.trim(), citations, lastSyncedAt };
}
