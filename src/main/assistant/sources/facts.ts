// Which courses a question may touch, and everything dated about them.
import type { AssistantScope } from '#contracts/assistant';
import type { DreloEvent } from '#contracts/drelo';
import { coursesMeaning, scheduleMeaning } from '#core/prompts/assistant/records';
import { SEOUL_TIME_ZONE } from '#shared/seoul';
import { validDate } from '../../drelo/index.ts';
import { assistantAssignments } from './assignments.ts';
import type { SourceParts } from './parts.ts';
import { assistantEventSources, type CourseSelection, eventsOf } from './records.ts';

const WEEKDAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];

type RecordParts = Pick<SourceParts, 'database' | 'store'>;

/** What `read_courses` returns. */
export interface AssistantFacts extends CourseSelection {
  termDates: { startsOn: string | null; endsOn: string | null };
  /** Null when no semester is known. */
  count: number | null;
  /** Those of the semester that the student took out of the sync. */
  retainedCourses: {
    id: string;
    title: string;
    selected: false;
    syncNote: string | null;
    materialsRetained: boolean;
  }[];
  meaning: string;
}

function courseOfScope({ database }: RecordParts, scope: AssistantScope): string | null {
  if (scope.kind === 'course') return scope.id;
  return scope.kind === 'folder' ? (database.find('folders', scope.id)?.course_id ?? null) : null;
}

export function assistantAppFacts(parts: RecordParts, scope: AssistantScope): AssistantFacts {
  const { database, store } = parts;
  const currentCourseId = courseOfScope(parts, scope);
  const terms = database.rows('terms').map((term) => ({ ...term, key: `${term.year}-${term.semester}` }));
  const keyOf = (termId?: string | null) => terms.find(({ id }) => id === termId)?.key ?? null;
  const semester =
    scope.kind === 'semester' ? scope.term : keyOf(database.find('courses', currentCourseId ?? '')?.term_id);
  const term = terms.find(({ key }) => key === semester);

  const synced = new Map(store.courses().map((course) => [course.id, course]));
  const ofSemester = database.rows('courses', 'ORDER BY rowid').flatMap((row) => {
    const lms = synced.get(row.id);
    return lms && semester && keyOf(row.term_id) === semester ? { row, lms } : [];
  });
  const courses = ofSemester
    .filter(({ row, lms }) => lms.selected && (scope.kind !== 'course' || row.id === scope.id))
    .map(({ row, lms }) => ({
      id: row.id,
      title: row.title,
      inTimetable: Boolean(row.in_timetable),
      lastSyncedAt: lms.lastSyncedAt,
      syncError: lms.error,
    }));
  const retainedCourses = ofSemester
    .filter(({ lms }) => !lms.selected && scope.kind === 'semester')
    .map(({ row, lms }) => ({
      id: row.id,
      title: row.title,
      selected: false as const,
      syncNote: lms.error,
      materialsRetained: database.rows('documents', 'WHERE course_id = ? LIMIT 1', [row.id]).length > 0,
    }));

  return {
    semester,
    termDates: { startsOn: term?.starts_on ?? null, endsOn: term?.ends_on ?? null },
    currentCourseId,
    count: semester ? courses.length : null,
    retainedCourses,
    meaning: coursesMeaning,
    courses,
  };
}

/** What `read_schedule` returns, before it is filtered. */
export function assistantSchedule({ database, store }: RecordParts, facts: AssistantFacts, now = new Date()) {
  const { semester, termDates, currentCourseId, courses } = facts;
  const events = eventsOf(store, facts);
  const eventSourceEvidence = assistantEventSources(store, facts);
  const quotedIds = new Set(eventSourceEvidence.map(({ sourceId }) => sourceId));
  const meetings = database
    .rows('course_meetings', 'ORDER BY rowid')
    .filter(({ course_id }) => courses.some(({ id, inTimetable }) => id === course_id && inTimetable))
    .map((meeting) => ({
      courseId: meeting.course_id,
      day: WEEKDAYS[meeting.day_of_week] ?? 'Unknown',
      start: meeting.starts_at,
      end: meeting.ends_at,
      location: meeting.room,
    }));
  return {
    semester,
    termDates,
    currentCourseId,
    timeZone: SEOUL_TIME_ZONE,
    checkedAt: now.toISOString(),
    courses,
    events,
    assignments: assistantAssignments(store, facts),
    eventSourceEvidence,
    eventSourcesIncomplete: events.some(({ sourceId }) => sourceId && !quotedIds.has(sourceId)),
    meetings,
    meaning: scheduleMeaning,
  };
}

interface ScheduleFilter extends Partial<Pick<DreloEvent, 'kind' | 'status'>> {
  from?: string;
  to?: string;
}

/** A bound that is no real day is ignored, and an event without a date passes every range. */
export function filteredSchedule<Schedule extends { events: DreloEvent[] }>(
  schedule: Schedule,
  { kind, status, ...range }: ScheduleFilter,
) {
  const [from, to] = [range.from, range.to].map((day) => (day && validDate(day) ? day : undefined));
  const isInRange = (date: string) => date >= (from ?? date) && date <= (to ?? date);
  const events = schedule.events.filter(
    (event) =>
      (!kind || event.kind === kind) &&
      (!status || event.status === status) &&
      (!event.date || isInRange(event.date)),
  );
  return { ...schedule, events, requestedRange: { from, to } };
}
