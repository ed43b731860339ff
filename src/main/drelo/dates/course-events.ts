// Keeps a course's stored events in step with its sources.

import type { DreloCourse, DreloEvent, DreloSource } from '#contracts/drelo';
import { Failure } from '#contracts/failures';
import { seoulWeekday } from '#shared/seoul';
import { storedJson } from '../../local/checked.ts';
import { digestJson } from '../../local/digest.ts';
import { withTimeLimit } from '../client.ts';
import type { DreloStore } from '../store.ts';
import { type AnswerMemory, type ExtractCalendar, isSyllabusFile } from './extract.ts';
import { calendarFallback, sourceRevisions } from './fallback.ts';
import { withKnownIds } from './known-ids.ts';
import { recoverCalendarRange } from './recover-range.ts';
import { type CalendarCache, calendarCacheSchema, savedAnswerSchema } from './schemas.ts';

/** Raise it when the prompt or the checks change, so that every course is read again. */
const CALENDAR_EXTRACTION_VERSION = 9;
const EXTRACTION_MS = 180_000;
/** Who tells the student of news. */
export interface CourseNews {
  announcement(course: DreloCourse, source: DreloSource, publishedAt: string): void;
  deadlines(course: DreloCourse, before: DreloEvent[], after: DreloEvent[], sources: DreloSource[]): void;
}

interface Parts {
  store: DreloStore;
  extractCalendar: ExtractCalendar;
  notifications?: CourseNews;
  /** The active ChatGPT account, if it has allowed the reading of dates. */
  consentingAccount: string | null;
}

const eventsOf = (store: DreloStore, course: DreloCourse) =>
  store.events().filter(({ courseId }) => courseId === course.id);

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

/** The last step of a course's pass. Returns what to tell the student if the model's part has failed. */
export async function updateCourseEvents(parts: Parts, course: DreloCourse, signal: AbortSignal) {
  const { store, extractCalendar, notifications, consentingAccount } = parts;
  const { database } = store;
  const cacheKey = `drelo-calendar:${course.id}`;
  const answerKey = `drelo-calendar-answer:${course.id}`;
  const memory: AnswerMemory = {
    read: () => storedJson(savedAnswerSchema, database.preference(answerKey)),
    save: (answer) => database.setPreference(answerKey, JSON.stringify(answer)),
  };
  const sources = store.sources(course.id);
  const signed = sources.filter((source) => source.kind !== 'file' || isSyllabusFile(source));
  const signature = digestJson([CALENDAR_EXTRACTION_VERSION, signed]);
  const cache = storedJson(calendarCacheSchema, database.preference(cacheKey));
  if (cache?.signature === signature) {
    store.replaceEvents(course.id, cache.events);
    return null;
  }

  // A deadline that an earlier pass could only put in doubt is compared by its last known date.
  const before = eventsOf(store, course).map(
    (event) => (event.status === 'review' && cache?.events.find(({ id }) => id === event.id)) || event,
  );
  let events = calendarFallback(sources, cache);
  let failure: string | null = null;
  store.replaceEvents(course.id, events);
  if (consentingAccount) {
    try {
      const timeLimit = withTimeLimit(signal, EXTRACTION_MS);
      const extracted = await extractCalendar(sources, timeLimit, consentingAccount, memory);
      const read = onClassDays(withKnownIds(extracted, cache?.events ?? []), course, store);
      signal.throwIfAborted();
      const next: CalendarCache = { signature, events: read, revisions: sourceRevisions(sources) };
      database.transaction(() => {
        store.replaceEvents(course.id, read);
        database.setPreference(cacheKey, JSON.stringify(next));
      });
      events = read;
    } catch {
      failure = new Failure('datesNotChecked').message;
    }
  }
  // Also when the pass has been interrupted: the next finds the new dates stored, and nothing to tell.
  notifications?.deadlines(course, before, events, sources);
  signal.throwIfAborted();
  return failure;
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
