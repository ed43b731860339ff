import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { buildCalendarPrompt, CALENDAR_SYSTEM_PROMPT } from '#core/prompts/calendar';
import { seoulDate, seoulTime, seoulWeekday } from '#shared/seoul';
import { digestJson } from '../../local/digest.ts';
import type { Model } from '../../model/index.ts';
import { isoTime } from '../source.ts';
import { assignmentEvents } from './deadlines.ts';
import { type CalendarAnswer, type Candidate, calendarSchema, type SavedAnswer } from './schemas.ts';
import { verifyEvents } from './verify.ts';

const MAX_EVIDENCE_LENGTH = 240_000;

/** Keeps the last answer about a course: asking the same again would spend the student's allowance. */
export interface AnswerMemory {
  read(): SavedAnswer | undefined;
  save(answer: SavedAnswer): void;
}

/** Takes all sources of one course. */
export type ExtractCalendar = (
  sources: DreloSource[],
  signal: AbortSignal,
  accountId: string,
  memory?: AnswerMemory,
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

const WEEKDAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];

const dayInSeoul = (time: string) => `${WEEKDAYS[seoulWeekday(time)]} ${seoulDate(time)}`;

/** A model counts badly from one weekday to another, and from UTC to Seoul, so it gets both. */
function asEvidence({ id, kind, title, text, updatedAt, dueAt }: DreloSource) {
  const [written, due] = [isoTime(updatedAt), isoTime(dueAt)];
  return {
    id,
    title,
    ...(kind !== 'assignment' && { text }),
    updatedAt,
    ...(kind === 'announcement' && written && { writtenOn: dayInSeoul(written) }),
    dueAt,
    ...(due && { dueOn: `${dayInSeoul(due)} ${seoulTime(due)}` }),
  };
}

const lengthOf = (source: DreloSource) => JSON.stringify(asEvidence(source)).length + 1;

/** One long file must not silence a course: the longest texts are left out, and announcements only after all others. */
function withoutLongest(sources: DreloSource[]): DreloSource[] {
  const rankOf = ({ kind }: DreloSource) => ['announcement', 'assignment'].indexOf(kind);
  const sized = sources.map((source) => ({ source, rank: rankOf(source), length: lengthOf(source) }));
  let length = 2 + sized.reduce((sum, each) => sum + each.length, 0);
  const leftOut = new Set<DreloSource>();
  for (const each of sized.sort((one, other) => one.rank - other.rank || other.length - one.length)) {
    if (length <= MAX_EVIDENCE_LENGTH) break;
    leftOut.add(each.source);
    length -= each.length;
  }
  return sources.filter((source) => !leftOut.has(source));
}

/** What the model is asked about a course. */
function questionOf(sources: DreloSource[], accountId: string) {
  const relevant = sources.filter(mayHoldDates);
  const read = withoutLongest(relevant);
  const evidence = JSON.stringify(read.map(asEvidence));
  return { relevant, read, evidence, question: digestJson([accountId, CALENDAR_SYSTEM_PROMPT, evidence]) };
}

function recall(
  sources: DreloSource[],
  { relevant, question }: ReturnType<typeof questionOf>,
  last: SavedAnswer | undefined,
): DreloEvent[] | undefined {
  if (relevant.length === 0) return assignmentEvents(sources);
  return last?.question === question ? verifyEvents(last.answer, sources) : undefined;
}

/** The dates of a course, if the model needn't be asked for them. */
export const recallDates = (sources: DreloSource[], accountId: string, memory: AnswerMemory) =>
  recall(sources, questionOf(sources, accountId), memory.read());

export function calendarExtractor(model: Pick<Model, 'withModel' | 'generateObject'>): ExtractCalendar {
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

  return async function extractCalendar(sources, signal, accountId, memory) {
    const asked = questionOf(sources, accountId);
    const last = memory?.read();
    const recalled = recall(sources, asked, last);
    if (recalled) return recalled;
    const { relevant, read, evidence, question } = asked;
    const { events } = await ask(evidence, signal, accountId);
    // What is too long to be read again still says what it said.
    const isLeftOut = ({ sourceId }: Candidate) =>
      relevant.some(({ id }) => id === sourceId) && !read.some(({ id }) => id === sourceId);
    const answer = { events: [...events, ...(last?.answer.events.filter(isLeftOut) ?? [])] };
    memory?.save({ question, answer });
    return verifyEvents(answer, sources);
  };
}
