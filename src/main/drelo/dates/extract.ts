import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { buildCalendarPrompt, CALENDAR_SYSTEM_PROMPT } from '#core/prompts/calendar';
import type { Model } from '../../model/index.ts';
import { assignmentEvents } from './deadlines.ts';
import { type CalendarAnswer, calendarSchema } from './schemas.ts';
import { verifyEvents } from './verify.ts';

const MAX_EVIDENCE_LENGTH = 240_000;

/** Takes all sources of one course. */
export type ExtractCalendar = (
  sources: DreloSource[],
  signal: AbortSignal,
  accountId: string,
) => Promise<DreloEvent[]>;

/** A file from a Mac may spell its Korean name in single letters. */
export const isSyllabusFile = ({ kind, title }: DreloSource) =>
  kind === 'file' && /syllabus|(?:강의|수업)\s*계획/i.test(title.normalize('NFC'));

function mayHoldDates(source: DreloSource): boolean {
  const { kind, available, dueAt, text } = source;
  if (!available) return false;
  if (kind === 'assignment') return Boolean(dueAt);
  return text !== '' && (kind === 'announcement' || kind === 'syllabus' || isSyllabusFile(source));
}

const asEvidence = ({ id, kind, title, text, updatedAt, dueAt }: DreloSource) => ({
  id,
  title,
  ...(kind !== 'assignment' && { text }),
  updatedAt,
  dueAt,
});

export function calendarExtractor(model: Pick<Model, 'withModel' | 'generateObject'>): ExtractCalendar {
  // The last answer for each account and course. Asking again would spend the student's allowance, and a key
  // that the model then names otherwise would lose its "done" mark and double its calendar entry.
  const remembered = new Map<string, { evidence: string; answer: CalendarAnswer }>();

  async function ask(evidence: string, signal: AbortSignal, accountId: string): Promise<CalendarAnswer> {
    const { object } = await model.withModel({ signal, locale: 'en', accountId }, () =>
      model.generateObject({
        schema: calendarSchema,
        system: CALENDAR_SYSTEM_PROMPT,
        prompt: buildCalendarPrompt(evidence),
      }),
    );
    return object;
  }

  return async function extractCalendar(sources, signal, accountId) {
    const relevant = sources.filter(mayHoldDates);
    if (!relevant[0]) return assignmentEvents(sources);
    const evidence = JSON.stringify(relevant.map(asEvidence));
    if (evidence.length > MAX_EVIDENCE_LENGTH) {
      throw new Error(
        'Course schedule sources are too large to check together. Assignment deadlines remain available.',
      );
    }
    const key = `${relevant[0].courseId} ${accountId}`;
    const last = remembered.get(key);
    const answer = last?.evidence === evidence ? last.answer : await ask(evidence, signal, accountId);
    remembered.set(key, { evidence, answer });
    return verifyEvents(answer, sources);
  };
}
