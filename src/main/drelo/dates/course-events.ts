// Keeps a course's stored events in step with its sources.

import type { DreloCourse, DreloEvent } from '#contracts/drelo';
import { abortable } from '#shared/abortable';
import { seoulWeekday } from '#shared/seoul';
import { storedJson } from '../../local/checked.ts';
import { digestJson } from '../../local/digest.ts';
import { withTimeLimit } from '../client.ts';
import type { DreloStore } from '../store.ts';
import { type AnswerMemory, type ExtractCalendar, isSyllabusFile, recallDates } from './extract.ts';
import { calendarFallback, sourceRevisions } from './fallback.ts';
import { withKnownIds } from './known-ids.ts';
import { recoverCalendarRange } from './recover-range.ts';
import { type CalendarCache, calendarCacheSchema, savedAnswerSchema } from './schemas.ts';

/** Raise it when the prompt or the checks change, so that every course is read again. */
const CALENDAR_EXTRACTION_VERSION = 9;
const EXTRACTION_MS = 180_000;

/** "No class from April 20 to 24" is one event for each class in that week, and not for the days between them. */
function onClassDays(events: DreloEvent[], { id }: DreloCourse, { database }: DreloStore): DreloEvent[] {
  const weekdays = database
    .rows('course_meetings', 'WHERE course_id = ?', [id])
    .map((row) => row.day_of_week);
  const isOff = ({ kind, status, date }: DreloEvent) => kind === 'class' && status === 'cancelled' && date;
  const hasClass = ({ date }: DreloEvent) => date && weekdays.includes(seoulWeekday(`${date}T12:00+09:00`));
  const told = new Set(
    events.filter((event) => isOff(event) && hasClass(event)).map(({ evidence }) => evidence),
  );
  return events.filter((event) => !isOff(event) || hasClass(event) || !told.has(event.evidence));
}

const cacheKey = ({ id }: DreloCourse) => `drelo-calendar:${id}`;

/** What tells a course's dates, and what the model has read in it so far. */
function openDates(store: DreloStore, course: DreloCourse) {
  const { database } = store;
  const answerKey = `drelo-calendar-answer:${course.id}`;
  const memory: AnswerMemory = {
    read: () => storedJson(savedAnswerSchema, database.preference(answerKey)),
    save: (answer) => database.setPreference(answerKey, JSON.stringify(answer)),
  };
  const sources = store.sources(course.id);
  const signed = sources.filter((source) => source.kind !== 'file' || isSyllabusFile(source));
  const signature = digestJson([CALENDAR_EXTRACTION_VERSION, signed]);
  const cache = storedJson(calendarCacheSchema, database.preference(cacheKey(course)));
  return { sources, signature, cache, memory };
}

type Dates = ReturnType<typeof openDates>;

/** A deadline that could only be put in doubt has its last known date. */
export function lastKnownDates(store: DreloStore, course: DreloCourse): DreloEvent[] {
  const known = storedJson(calendarCacheSchema, store.database.preference(cacheKey(course)))?.events;
  return store
    .events()
    .filter(({ courseId }) => courseId === course.id)
    .map((event) => (event.status === 'review' && known?.find(({ id }) => id === event.id)) || event);
}

/** Shows what is known of a course without the model. Returns whether that has yet to read it for this account. */
export function updateCourseEvents(
  store: DreloStore,
  course: DreloCourse,
  accountId: string | null,
): boolean {
  const dates = openDates(store, course);
  const { sources, signature, cache, memory } = dates;
  if (cache?.signature === signature) {
    store.replaceEvents(course.id, cache.events);
    return false;
  }
  const recalled = accountId && recallDates(sources, accountId, memory);
  if (recalled) keepReading(store, course, dates, recalled);
  else store.replaceEvents(course.id, calendarFallback(sources, cache));
  return Boolean(accountId && !recalled);
}

/** Has the model read the course. */
export async function readCourseEvents(
  { store, extractCalendar }: { store: DreloStore; extractCalendar: ExtractCalendar },
  course: DreloCourse,
  accountId: string,
  signal: AbortSignal,
): Promise<void> {
  const dates = openDates(store, course);
  const timeLimit = withTimeLimit(signal, EXTRACTION_MS);
  const reading = extractCalendar(dates.sources, timeLimit, accountId, dates.memory);
  keepReading(store, course, dates, await abortable(reading, timeLimit));
}

/** `read` are the sources as the model got them. It may have taken minutes, in which a pass has brought others. */
function keepReading(store: DreloStore, course: DreloCourse, read: Dates, extracted: DreloEvent[]): void {
  const present = openDates(store, course);
  const events = onClassDays(withKnownIds(extracted, present.cache?.events ?? []), course, store);
  const next: CalendarCache = { signature: read.signature, events, revisions: sourceRevisions(read.sources) };
  const isCurrent = present.signature === read.signature;
  store.database.transaction(() => {
    store.replaceEvents(course.id, isCurrent ? events : calendarFallback(present.sources, next));
    store.database.setPreference(cacheKey(course), JSON.stringify(next));
  });
}

/** At the start, for events that were stored without their time. */
export function repairStoredEvents(store: DreloStore): void {
  const stored = store.events();
  const repaired = stored.map((event) => recoverCalendarRange(event, store.source(event.sourceId)));
  const changed = repaired.filter((event, index) => event !== stored[index]);
  for (const id of new Set(changed.map(({ courseId }) => courseId))) {
    store.replaceEvents(
      id,
      repaired.filter(({ courseId }) => courseId === id),
    );
  }
}
