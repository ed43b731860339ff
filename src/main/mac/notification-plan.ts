import { type DreloEvent, type DreloSource, isFollowed } from '#contracts/drelo';
import { type Locale, text } from '#messages/text';
import { seoulInstant } from '#shared/seoul';
import { deadlineKey, standingEvents } from '../drelo/index.ts';
import { digestJson } from '../local/digest.ts';
import type { Reminder } from '../platform/port.ts';
import type { Schedule } from './schedule.ts';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

const dueTomorrow = text('Assignment due tomorrow', '내일 과제 마감');
const dueInADay = text('Assignment due in 24 hours', '과제 마감 24시간 전');
const dueInAnHour = text('Assignment due in 1 hour', '과제 마감 1시간 전');
const dueSoon = text('Assignment due soon', '과제 마감 임박');

const settled = ['submitted', 'graded', 'excused', 'not_required'];

type Deadline = DreloEvent & { date: string };

const isConfirmed = (event: DreloEvent): event is Deadline =>
  event.status === 'confirmed' && Boolean(event.date);
const isDeadline = (event: DreloEvent): event is Deadline =>
  event.kind === 'assignment' && event.status !== 'cancelled' && Boolean(event.date);

/** A day without a time lasts until its end. */
const dueTime = (date: string, time: string | null) => seoulInstant(date, time ?? '23:59');

/** One that was slept through is still shown until the deadline, or until the next takes its place. */
function reminderTimes({ date, time }: Deadline) {
  const due = dueTime(date, time);
  if (!time) return [{ at: seoulInstant(date, '09:00') - DAY_MS, until: due, heading: dueTomorrow }];
  return [
    { at: due - DAY_MS, until: due - HOUR_MS, heading: dueInADay },
    { at: due - HOUR_MS, until: due, heading: dueInAnHour },
  ];
}

/** The reminders that are still of use, the earliest first. */
export function planReminders(
  { events, courses, sourceOf }: Schedule,
  { locale, now }: { locale: Locale; now: number },
): Reminder[] {
  const reminders = standingEvents(events, sourceOf)
    .filter(isDeadline)
    .flatMap((event) => {
      const course = courses.find(({ id }) => id === event.courseId);
      const source = sourceOf(event.sourceId);
      const assignment = sourceOf(event.supersedesSourceId ?? '') ?? source;
      const isDone = event.completedAt || settled.includes(assignment?.submission?.status ?? '');
      if (!course || !isFollowed(course) || !source?.available || isDone) return [];
      return reminderTimes(event).map(({ at, until, heading }) => {
        const notice = { title: heading({}, { locale }), subtitle: course.title, body: event.title };
        const id = digestJson([deadlineKey(event, sourceOf), at]);
        return { id, at, until, lateTitle: dueSoon({}, { locale }), ...notice };
      });
    });
  return reminders.filter(({ until }) => until > now).sort((one, other) => one.at - other.at);
}

interface DeadlineChange {
  title: string;
  /** Null when it was removed. */
  deadline: DreloEvent | null;
}

/** The deadlines that have moved to a confirmed date or gone, but for those that lie wholly in the past. */
export function changedDeadlines(
  before: DreloEvent[],
  after: DreloEvent[],
  sources: DreloSource[],
  now: number,
) {
  const byId = new Map(sources.map((source) => [source.id, source]));
  // Of the dates that one deadline may have, the confirmed one counts, or else the first.
  const byKey = (events: DreloEvent[]) => {
    const inOrder = [...events.filter(isConfirmed), ...events.filter((event) => !isConfirmed(event))];
    const keyed = inOrder.map((event) => [deadlineKey(event, (id) => byId.get(id)), event] as const);
    return new Map(keyed.reverse());
  };
  const isAhead = (event?: DreloEvent) => event?.date && dueTime(event.date, event.time) > now;
  const current = byKey(after);

  return [...byKey(before)].flatMap(([key, old]): DeadlineChange[] => {
    const next = current.get(key);
    const wasShown = old.kind === 'assignment' && old.date && old.status !== 'cancelled';
    if (!wasShown || !(isAhead(old) || isAhead(next))) return [];
    const source = byId.get(old.supersedesSourceId ?? old.sourceId);
    const title = next?.title ?? old.title;
    const isRemoved = next ? next.status === 'cancelled' : source?.kind === 'assignment' && !source.dueAt;
    if (isRemoved) return [{ title, deadline: null }];
    const hasMoved = next && isConfirmed(next) && (next.date !== old.date || next.time !== old.time);
    return hasMoved ? [{ title, deadline: next }] : [];
  });
}
