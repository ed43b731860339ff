// What the payloads of the record tools have in common. Each is sized for a prompt, whatever the store holds.
import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { datesThatCount } from '#contracts/semesters';
import { extractionStatusMeaning } from '#core/prompts/assistant/records';
import { cutText, singleSpaced } from '#shared/plain-words';
import { kstNow, SEOUL_TIME_ZONE, seoulDate } from '#shared/seoul';
import { type DreloStore, semestersOf, validDate } from '../../drelo/index.ts';
import { sourceLink } from './source.ts';

/** For the text of one record. */
const MAX_TEXT_LENGTH = 12_000;
const EVENT_SOURCES_BUDGET = 32_000;
const MIN_QUOTE_LENGTH = 6;
const UNQUOTED_LENGTH = 1000;

export interface CourseSelection {
  /** Such as "2026-fall". */
  semester: string | null;
  currentCourseId: string | null;
  courses: {
    id: string;
    title: string;
    inTimetable: boolean;
    lastSyncedAt: string | null;
    syncError: string | null;
  }[];
}

const courseOf = ({ courses }: CourseSelection, { courseId }: { courseId: string }) =>
  courses.find(({ id }) => id === courseId);

export const courseTitle = (selection: CourseSelection, record: { courseId: string }) =>
  courseOf(selection, record)?.title;

export const recordsOf = (store: DreloStore, selection: CourseSelection, kind?: DreloSource['kind']) =>
  store.sources().filter((source) => (!kind || source.kind === kind) && courseOf(selection, source));

/** Whether a record is read as a text. Files are read by the tools for files. */
export const isReadable = ({ kind }: Pick<DreloSource, 'kind'>) => kind !== 'file';

/** Whether a record can say what a course requires. Students open discussions too. */
export const isOfficial = ({ kind }: Pick<DreloSource, 'kind'>) =>
  isReadable({ kind }) && kind !== 'discussion';

export const eventsOf = (store: DreloStore, selection: CourseSelection) =>
  store
    .events()
    .filter((event) => courseOf(selection, event))
    .filter(datesThatCount(semestersOf(store), seoulDate()));

/** Returns the function that gives the events read from a record. */
export function eventsByRecord(events: DreloEvent[]): (record: DreloSource) => DreloEvent[] {
  const bySource = new Map<string, DreloEvent[]>();
  for (const event of events) bySource.set(event.sourceId, [...(bySource.get(event.sourceId) ?? []), event]);
  return ({ id }) => bySource.get(id) ?? [];
}

export const words = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

const timestamp = /^(\d{4}-\d\d-\d\d)T(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)$/;

/** Null unless the value names one instant beyond doubt: the model must not be handed a guessed local time. */
export function seoulTimestamp(value?: string | null) {
  const day = value?.match(timestamp)?.[1];
  if (!value || !day || !validDate(day) || Number.isNaN(Date.parse(value))) return null;
  const local = kstNow(value).toISOString();
  return {
    date: local.slice(0, 10),
    time: local.slice(11, 19),
    timeZone: SEOUL_TIME_ZONE,
    utcOffset: '+09:00',
  };
}

export const updateTimes = ({ updatedAt }: DreloSource) => ({
  updatedAt,
  sourceUpdatedAtSeoul: seoulTimestamp(updatedAt),
});

/** Under its own name, a status of "review" would be read as "the exam is unconfirmed". */
export const assistantEventEvidence = ({ status, ...event }: DreloEvent) => ({
  ...event,
  extractionStatus: status,
  extractionStatusMeaning: extractionStatusMeaning[status] ?? extractionStatusMeaning.confirmed,
});

export const paragraphsOf = (text: string) => text.split(/\n\s*\n/);

/** The paragraphs that hold a quote, or a piece of one that runs across a break. */
export function quotedParagraphs(text: string, quotes: string[]): string[] {
  const wanted = quotes.map(singleSpaced).filter(({ length }) => length >= MIN_QUOTE_LENGTH);
  if (!wanted.length) return [];
  const paragraphs = paragraphsOf(text);
  const flat = paragraphs.map(singleSpaced);
  const joined = flat.join(' ');
  const found: { from: number; to: number }[] = [];
  for (const quote of wanted) {
    for (let from = joined.indexOf(quote); from >= 0; from = joined.indexOf(quote, from + 1)) {
      found.push({ from, to: from + quote.length });
    }
  }
  let next = 0;
  return paragraphs.filter((_, index) => {
    const start = next;
    const end = start + (flat[index]?.length ?? 0);
    next = end + 1;
    return found.some(({ from, to }) => from < end && to > start);
  });
}

/** Cuts the texts to a common budget. What the short ones leave is for the long ones. */
export function shareBudget(
  texts: string[],
  budget: number,
  cut = (text: string, length: number) => cutText(text, 0, length),
): string[] {
  const kept: string[] = [];
  const shortestFirst = [...texts.entries()].sort(([, one], [, other]) => one.length - other.length);
  let left = budget;
  for (const [place, [index, text]] of shortestFirst.entries()) {
    const share = Math.min(MAX_TEXT_LENGTH, Math.floor(left / (texts.length - place)));
    const part = cut(text, share);
    kept[index] = part;
    left -= part.length;
  }
  return kept;
}

/** The exact paragraphs that the calendar's events were read from. */
export function assistantEventSources(store: DreloStore, selection: CourseSelection) {
  const eventsFrom = eventsByRecord(eventsOf(store, selection));
  let left = EVENT_SOURCES_BUDGET;
  return recordsOf(store, selection).flatMap((source) => {
    const quotes = eventsFrom(source).map(({ evidence }) => evidence);
    const quoted = left > 0 ? quotedParagraphs(source.text, quotes).join('\n\n') : '';
    // What was read from a record must be citable, even if its words can't be found there again.
    const text =
      quoted ||
      (quotes.length && source.kind !== 'assignment' ? cutText(source.text, 0, UNQUOTED_LENGTH) : '');
    if (!text || left <= 0) return [];
    const description = cutText(text, 0, Math.min(MAX_TEXT_LENGTH, left));
    left -= description.length;
    return {
      sourceId: source.id,
      courseId: source.courseId,
      title: source.title,
      description,
      descriptionTruncated: description.length < (quoted || source.text).length,
      ...updateTimes(source),
      appUrl: sourceLink(source),
    };
  });
}
