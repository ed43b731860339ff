// Which courses a question may touch, and everything dated about them.
import type { AssistantScope } from '#contracts/assistant';
import { type DreloEvent, isFollowed } from '#contracts/drelo';
import { coursesOfTerm, toldDaysOfTerm } from '#contracts/semesters';
import { coursesMeaning, scheduleMeaning } from '#core/prompts/assistant/records';
import { SEOUL_TIME_ZONE, seoulDate } from '#shared/seoul';
import { semestersOf, validDate } from '../../drelo/index.ts';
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
  /** The site has no records of them, but the student's own files and class hours are there. */
  addedByHand: { id: string; title: string; inTimetable: boolean }[];
}

/** Those whose files may be read. */
export const readableCourses = ({ courses, addedByHand }: AssistantFacts) => [...courses, ...addedByHand];

/**
 * The courses whose files a lookup finds. What lies in no course has the id '' here: as in the library, it is there in
 * every semester, but belongs to none of the courses that a question names.
 */
export function coursesOfFiles(
  facts: AssistantFacts,
  namedIds: string[] = [],
): { id: string; title: string }[] {
  const isSemester = facts.semester !== null && facts.currentCourseId === null && !namedIds.length;
  return isSemester ? [...readableCourses(facts), { id: '', title: 'in no course' }] : readableCourses(facts);
}

function courseOfScope({ database }: RecordParts, scope: AssistantScope): string | null {
  if (scope.kind === 'course') return scope.id;
  return scope.kind === 'folder' ? (database.find('folders', scope.id)?.course_id ?? null) : null;
}

export function assistantAppFacts(
  parts: RecordParts,
  scope: AssistantScope,
  today = seoulDate(),
): AssistantFacts {
  const { database, store } = parts;
  const semesters = semestersOf(store);
  const currentCourseId = courseOfScope(parts, scope);
  const termOf = (courseId: string | null) =>
    semesters.terms.find(({ courses }) => courses.some(({ id }) => id === courseId))?.id ?? null;
  const semester = scope.kind === 'semester' ? scope.term : termOf(currentCourseId);

  const onSite = new Map(semesters.drelo.courses.map((course) => [course.id, course]));
  const recorded = (id: string) => {
    const [row, lms] = [database.find('courses', id), onSite.get(id)];
    return row && lms ? [{ row, lms }] : [];
  };
  const ids = (semester ? coursesOfTerm(semesters, semester, today) : []).filter(
    (id) => scope.kind !== 'course' || id === scope.id,
  );
  const courses = ids.flatMap(recorded).map(({ row, lms }) => ({
    id: row.id,
    title: row.title,
    inTimetable: Boolean(row.in_timetable),
    lastSyncedAt: lms.lastSyncedAt,
    syncError: lms.error,
  }));
  const retainedCourses = semesters.terms
    .filter(({ id }) => scope.kind === 'semester' && id === semester)
    .flatMap((term) => term.courses.flatMap(({ id }) => recorded(id)))
    .filter(({ lms }) => !isFollowed(lms))
    .map(({ row, lms }) => ({
      id: row.id,
      title: row.title,
      selected: false as const,
      syncNote: lms.error,
      materialsRetained: database.rows('documents', 'WHERE course_id = ? LIMIT 1', [row.id]).length > 0,
    }));
  const addedByHand = ids
    .flatMap((id) => (onSite.has(id) ? [] : (database.find('courses', id) ?? [])))
    .map(({ id, title, in_timetable }) => ({ id, title, inTimetable: Boolean(in_timetable) }));
  const days = semester ? toldDaysOfTerm(semesters, semester) : undefined;

  return {
    semester,
    termDates: { startsOn: days?.startsOn ?? null, endsOn: days?.endsOn ?? null },
    currentCourseId,
    count: semester ? courses.length : null,
    retainedCourses,
    meaning: coursesMeaning,
    courses,
    addedByHand,
  };
}

/** What `read_schedule` returns, before it is filtered. */
export function assistantSchedule({ database, store }: RecordParts, facts: AssistantFacts, now = new Date()) {
  const { semester, termDates, currentCourseId, courses, addedByHand } = facts;
  const events = eventsOf(store, facts);
  const eventSourceEvidence = assistantEventSources(store, facts);
  const quotedIds = new Set(eventSourceEvidence.map(({ sourceId }) => sourceId));
  const meetings = database
    .rows('course_meetings', 'ORDER BY rowid')
    .filter(({ course_id }) =>
      readableCourses(facts).some(({ id, inTimetable }) => id === course_id && inTimetable),
    )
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
    addedByHand,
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
