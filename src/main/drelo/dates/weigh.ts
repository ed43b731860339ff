/**
 * Sources in time. A course's dates come from notices that move, doubt and correct each other, while its site shows
 * deadlines of its own. So each event is told from its oldest source to its newest:
 *
 * - The newer source speaks. The site's date counts from when the site began to show it.
 * - An unknown date never takes the place of a known one: it puts that in doubt.
 * - Where nothing settles which date holds, both stay in view, for the student to check.
 */
import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { seoulDate } from '#shared/seoul';
import { type Claim, eventId } from './claims.ts';
import { timeInEvidence, timesInDigits } from './clock-times.ts';
import { assignmentEvents, isSiteDeadline } from './deadlines.ts';
import { isNamed } from './naming.ts';
import type { Unproven } from './proof.ts';
import { dateInEvidence, referenceYear } from './quotes.ts';

/** One event, as it stands after the sources read so far. */
interface TrackedEvent {
  /** The date that holds, and beside it any other that might. */
  dates: DreloEvent[];
  /** When its newest source was written. */
  at: number;
  /** What the site shows, also after a notice has moved it. */
  onSite?: DreloEvent;
}

/** What the sources say of one assignment, or of what the model calls by one name. */
interface Subject {
  /** More than one where the model calls several events the same. */
  events: TrackedEvent[];
  /** Every date that a source has named, also where the site has shown another since. */
  everNamed: DreloEvent[];
}

/** What a source can do to the known date: replace it, put it in doubt, or only stand beside it. */
type Weight = 'settles' | 'questions' | 'mentions';

/** The site's deadlines, then what the notices tell. */
export function weigh(claims: readonly Claim[], sources: DreloSource[]): DreloEvent[] {
  const subjects = new Map<string, Subject>();
  for (const event of assignmentEvents(sources)) {
    subjects.set(event.sourceId, { events: [{ dates: [event], at: 0, onSite: event }], everNamed: [event] });
  }
  const assignments = agreedAssignments(claims);
  for (const claim of claims.toSorted((one, other) => one.at - other.at)) {
    readClaim(withAssignment(claim, assignments), subjects);
  }
  const events = [...subjects.values()].flatMap((subject) => subject.events.flatMap(({ dates }) => dates));
  const announced = events.filter((event) => !isSiteDeadline(event));
  return withOwnIds([...events.filter(isSiteDeadline), ...announced]);
}

/** Brings the event that a source speaks of up to date with it. */
function readClaim(claim: Claim, subjects: Map<string, Subject>): void {
  const { assignment, unproven } = claim;
  const isDeadline = assignment && !isOwnEvent(claim, assignment, subjects.has(claim.event.id));
  const key = isDeadline ? assignment.id : claim.event.id;
  const subject = subjects.get(key) ?? { events: [], everNamed: [] };
  subjects.set(key, subject);
  const { events, everNamed } = subject;
  const known = [...events.flatMap(({ dates }) => dates), ...everNamed];
  const completed = unproven ? withKnownTime(claim, unproven, known) : claim;
  everNamed.push(completed.event);
  const weight = isDeadline ? weightOf(completed, assignment) : 'settles';
  if (!weight) return;
  const isOfDay = ({ dates: [first] }: TrackedEvent) => first?.date === completed.event.date;
  const found = events.find(isOfDay) ?? events.findLast((event) => isDeadline || isAbout(event, completed));
  const tracked = found ?? { dates: [], at: 0 };
  if (!found) events.push(tracked);
  tracked.dates = datesAfter(tracked, isDeadline ? asDeadline(completed, assignment) : completed, weight);
  tracked.at = completed.at;
}

/** The assignments that notices have named for sure, by what the model calls the event. */
function agreedAssignments(claims: readonly Claim[]): Map<string, DreloSource> {
  const found = new Map<string, DreloSource>();
  for (const { event, assignment, isAgreed } of claims) {
    if (assignment && isAgreed) found.set(event.id, assignment);
  }
  return found;
}

/** A notice may call an event the same as another one does, without naming the assignment that this one names. */
function withAssignment(claim: Claim, assignments: Map<string, DreloSource>): Claim {
  const { id, title, evidence } = claim.event;
  const assignment = assignments.get(id);
  const isMeant = assignment && !claim.isAgreed && isNamed(assignment, title, evidence, []);
  return isMeant ? { ...claim, assignment, isAgreed: true } : claim;
}

/** "Same time", where an earlier source gives one. */
function withKnownTime(claim: Claim, { date, time }: Unproven, earlier: readonly DreloEvent[]): Claim {
  const { event } = claim;
  const known = earlier.findLast(
    (each) => each.status !== 'cancelled' && (!date || date === each.date) && (!time || time === each.time),
  );
  if (!known) return claim;
  const endTime = time && event.kind !== 'assignment' && known.endTime;
  const settled = { ...event, time: time ?? event.time, ...(endTime && { endTime }) };
  return { ...claim, event: { ...settled, status: 'confirmed' } };
}

/** The site's date for an exam is often that of its upload: the exam on the same day has hours of its own. */
function isOwnEvent({ event, isAgreed }: Claim, assignment: DreloSource, isKnown: boolean): boolean {
  const [onSite] = assignmentEvents([assignment]);
  if (isAgreed || event.kind === 'assignment' || event.date !== onSite?.date) return false;
  return isKnown || Boolean(event.time && onSite.time !== event.time && onSite.time !== event.endTime);
}

function asDeadline(claim: Claim, { id, title }: DreloSource): Claim {
  const { endTime: _, ...event } = claim.event;
  // An exam that the site lists among its assignments is reminded of like them.
  return { ...claim, event: { ...event, title, kind: 'assignment', supersedesSourceId: id } };
}

/** Undefined for what says nothing of the date that the site shows, or was written before that. */
function weightOf({ event, at, isAgreed, isNotice }: Claim, assignment: DreloSource): Weight | undefined {
  if (!assignment.dueAt) return 'settles';
  // A syllabus is written before the semester. Only an exam may take place on another day than its upload.
  if (!isNotice) return event.kind !== 'assignment' && event.date ? 'mentions' : undefined;
  // The site's time for an exam may be its end: then a notice with its hours says the same, and more.
  const [onSite] = assignmentEvents([assignment]);
  if (event.date === onSite?.date && event.endTime === onSite?.time) return 'settles';
  // Words about the assignment that change nothing.
  if (!isAgreed && !event.date && event.status !== 'cancelled') return undefined;
  const { after, by } = assignment.dueSet ?? { after: '', by: assignment.updatedAt };
  if (at < Date.parse(after)) return undefined;
  const isNewer = at >= Date.parse(by) || namesOldDate(event, assignment);
  if (isNewer) return isAgreed ? 'settles' : 'questions';
  return isAgreed ? 'questions' : 'mentions';
}

/** "Moved from April 20 to April 22", while the site still shows the 20th. */
function namesOldDate({ date, evidence }: DreloEvent, assignment: DreloSource): boolean {
  const [deadline] = assignmentEvents([assignment]);
  const old = deadline?.date;
  return (
    Boolean(old && date && date !== old) &&
    dateInEvidence(old ?? '', evidence, referenceYear(assignment, old ?? ''))
  );
}

/** Whether a claim speaks of this event, and not of another that the model calls the same. */
function isAbout({ dates: [known], at }: TrackedEvent, { event, at: now }: Claim): boolean {
  if (!known?.date || !event.date || known.date === event.date) return true;
  if (event.supersedesSourceId === known.sourceId) return true;
  const isOver = known.date < seoulDate(now);
  const isListed = at === now && known.evidence === event.evidence;
  return event.kind !== 'class' && !isOver && !isListed && !haveOtherNumbers(known.title, event.title);
}

/** "Quiz 1" and "Quiz 2". */
function haveOtherNumbers(one: string, other: string): boolean {
  const [numbers = [], others = []] = [one, other].map((title): string[] => title.match(/\d+/g) ?? []);
  return numbers.length > 0 && others.length > 0 && !numbers.some((number) => others.includes(number));
}

/** The event's dates after one more source has spoken. */
function datesAfter({ dates, at, onSite }: TrackedEvent, claim: Claim, weight: Weight): DreloEvent[] {
  const [known, ...rivals] = dates;
  if (!known) return [claim.event];
  const isCancelled = claim.event.status === 'cancelled';
  const keepsDate = isCancelled || (claim.keepsDate && Boolean(claim.event.time));
  const event = keepsDate ? onKnownDay(claim.event, known) : claim.event;
  if (!known.date && !isCancelled) return [event];
  if (!event.date && claim.keepsDate) return [withNews(known, event), ...rivals];
  const isOpen = isCancelled ? !claim.event.date : !event.date;
  // "The extension is cancelled": the date that the site still shows may hold again.
  if (isOpen && onSite && !dates.some(({ date }) => date === onSite.date)) {
    return [onSite, ...dates].map((each) => inDoubt(each, event));
  }
  if (!event.date && !isCancelled) return [inDoubt(known, event), ...rivals];
  if (isCancelled && weight !== 'settles') return [inDoubt(known, event), ...rivals];
  if (agree(known, event)) return repeated(known, event, weight);
  if (weight === 'mentions') return [known, { ...event, status: 'review', supersedesSourceId: null }];
  if (at === claim.at) return known.kind === 'assignment' ? bothInView(known, event) : [conflictOf(event)];
  if (weight !== 'settles' || event.status === 'review') return bothInView(known, event);
  return [onSite && agree(onSite, event) ? onSite : event];
}

/** A cancellation, or another hour, that leaves the day to what is known. */
function onKnownDay(event: DreloEvent, { date, time }: DreloEvent): DreloEvent {
  const status = event.status === 'cancelled' ? 'cancelled' : 'confirmed';
  if (event.date && event.date !== date) return event;
  return date ? { ...event, date, time: event.time ?? time, status } : event;
}

/** A new room, say. The site's own deadline keeps its words. */
const withNews = (known: DreloEvent, { sourceId, evidence, detail }: DreloEvent): DreloEvent =>
  isSiteDeadline(known) ? known : { ...known, sourceId, evidence, detail: detail || known.detail };

/** A source that names no time doesn't contradict one that does. */
const differ = (one?: string | null, other?: string | null) => Boolean(one && other && one !== other);

const agree = (known: DreloEvent, event: DreloEvent) =>
  known.date === event.date &&
  (known.status === 'cancelled') === (event.status === 'cancelled') &&
  !differ(known.time, event.time) &&
  !differ(known.endTime, event.endTime);

/** What stands when a newer source names the known date again. */
function repeated(known: DreloEvent, event: DreloEvent, weight: Weight): DreloEvent[] {
  if (isSiteDeadline(known)) {
    if (weight !== 'settles') return [known];
    if (event.time) return [event];
    // "At the start of class instead of 23:59" quotes the known time, and doesn't claim it.
    const isOtherHour =
      event.status === 'review' || timeInEvidence(known.time ?? '', timesInDigits(event.evidence));
    if (isOtherHour) return bothInView(known, event);
    return known.status === 'review' ? [{ ...event, time: known.time }] : [known];
  }
  const { time } = event.time ? event : known;
  const endTime = event.endTime ?? (time === known.time ? known.endTime : undefined);
  // One source can confirm the day that another leaves in doubt, but not a time that only one of them names.
  const isSettled = event.status !== 'review' && (known.status !== 'review' || time === event.time);
  const supersedesSourceId = event.supersedesSourceId ?? known.supersedesSourceId;
  return [
    {
      ...event,
      time,
      ...(endTime && { endTime }),
      status: isSettled ? event.status : 'review',
      supersedesSourceId,
    },
  ];
}

const bothInView = (known: DreloEvent, event: DreloEvent): DreloEvent[] => [
  isSiteDeadline(known) ? inDoubt(known, event) : { ...known, status: 'review' },
  { ...event, status: 'review' },
];

/** The date that is known, with the words that question it. */
const inDoubt = (
  known: DreloEvent,
  { sourceId, evidence, detail, doubt, supersedesSourceId }: DreloEvent,
): DreloEvent => ({
  ...known,
  sourceId,
  evidence,
  ...(isSiteDeadline(known) ? { detail: '', doubt: 'questioned' } : { detail, doubt }),
  status: 'review',
  supersedesSourceId: supersedesSourceId ?? known.supersedesSourceId,
});

const conflictOf = ({ endTime: _, ...event }: DreloEvent): DreloEvent => ({
  ...event,
  date: null,
  time: null,
  status: 'review',
  detail: '',
  doubt: 'conflicting',
});

/** Two events that the model calls the same are told apart by their dates. */
function withOwnIds(events: DreloEvent[]): DreloEvent[] {
  const taken = new Set<string>();
  return events.map((event) => {
    let { id } = event;
    while (taken.has(id)) id = eventId(event.courseId, `${id} ${event.date}`);
    taken.add(id);
    return id === event.id ? event : { ...event, id };
  });
}
