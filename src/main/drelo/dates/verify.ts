import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { singleSpaced, withPlainSigns } from '#shared/plain-words';
import { digest } from '../../local/digest.ts';
import { type ClockRange, calendarRanges, timeInEvidence, timesInDigits } from './clock-times.ts';
import { assignmentEvents, replacedSourceId } from './deadlines.ts';
import { dateInEvidence, quoted, referenceYear, validDate } from './quotes.ts';
import { recoverCalendarRange } from './recover-range.ts';
import type { CalendarAnswer, Candidate } from './schemas.ts';

const CONFLICT = 'Sources give conflicting dates. Open the original announcements to confirm.';
const changeWords = new RegExp(
  [
    'reschedul|postpon|delayed|pushed|brought forward|moved|extend|extension|changed|instead|cancel',
    'updated|revised|shifted|now due|\\bis now|now have until|new (?:deadline|due date)',
    '변경|연기|연장|취소|휴강|조정|수정|앞당|늘[리린림립려렸어었]|늦[추춥춰췄춘]|미[룹뤄뤘룬]|미루[겠기어]|옮[기깁겨겼긴]|바[뀌뀝뀐꾸꿉꿔꿨]',
  ].join('|'),
  'i',
);

/** The site's deadlines, then those of the model's candidates that their quotes bear out. */
export function verifyEvents(answer: CalendarAnswer, sources: DreloSource[]): DreloEvent[] {
  const byId = new Map(sources.map((source) => [source.id, source]));
  const checked = answer.events.flatMap((candidate) => checkCandidate(candidate, byId) ?? []);
  const merged = new Map<string, DreloEvent>();
  for (const event of checked) {
    const held = merged.get(event.id);
    merged.set(event.id, held ? merge(held, event) : event);
  }
  const events = [...merged.values()];
  const replaced = new Set(checked.map(replacedSourceId));
  const deadlines = assignmentEvents(sources).filter(
    (due) => !replaced.has(due.sourceId) || events.some((event) => isOutdated(event, due)),
  );
  const announced = events.filter(
    (event) =>
      !deadlines.some(
        (due) => (event.status === 'confirmed' && isOutdated(event, due)) || isDuplicate(event, due),
      ),
  );
  return [...deadlines, ...announced.map((event) => recoverCalendarRange(event, byId.get(event.sourceId)))];
}

function checkCandidate(candidate: Candidate, sources: Map<string, DreloSource>): DreloEvent | undefined {
  const { key, title, kind, evidence, detail } = candidate;
  const source = sources.get(candidate.sourceId);
  if (!source?.available || !quoted(source, evidence)) return undefined;

  const quote = withPlainSigns(evidence);
  const showsDate = (date: string) =>
    validDate(date) && dateInEvidence(date, quote, referenceYear(source, date));
  const date = candidate.date && showsDate(candidate.date) ? candidate.date : null;
  const clocks = timesInDigits(quote);
  const ranges = calendarRanges(clocks);
  const time = candidate.time && timeInEvidence(candidate.time, clocks, ranges) ? candidate.time : null;
  const isProven = Boolean(date) === Boolean(candidate.date) && Boolean(time) === Boolean(candidate.time);
  const stands = isProven && (date || candidate.status === 'cancelled');
  const endTime = time && kind !== 'assignment' && endOf(time, ranges);

  const earlier = sources.get(candidate.supersedesSourceId ?? '');
  const supersedes =
    earlier?.courseId === source.courseId &&
    source.updatedAt >= earlier.updatedAt &&
    changeWords.test(evidence);
  return {
    id: `event:${source.courseId}:${digest(key).slice(0, 20)}`,
    courseId: source.courseId,
    sourceId: source.id,
    title,
    date,
    time,
    ...(endTime && { endTime }),
    kind,
    status: stands ? candidate.status : 'review',
    evidence,
    detail,
    supersedesSourceId: supersedes ? earlier.id : null,
  };
}

/** Undefined when the quote names several ends for this start. */
function endOf(time: string, ranges: ClockRange[]): string | undefined {
  const ends = ranges.filter(({ start, end }) => start === time && end > time).map(({ end }) => end);
  return ends.every((end) => end === ends[0]) ? ends[0] : undefined;
}

/** However often a deadline moves, it stays in the place of the site's, with its mark and calendar entry. */
const movedAgain = (earlier: DreloEvent, latest: DreloEvent): DreloEvent => ({
  ...latest,
  supersedesSourceId: earlier.supersedesSourceId ?? latest.supersedesSourceId,
});

/** What stands when two candidates speak of one event. */
function merge(held: DreloEvent, next: DreloEvent): DreloEvent {
  if (next.supersedesSourceId === held.sourceId) return movedAgain(held, next);
  if (held.supersedesSourceId === next.sourceId) return movedAgain(next, held);
  // A source that names no time doesn't contradict one that does.
  const differ = (one?: string | null, other?: string | null) => one && other && one !== other;
  const agree =
    held.date === next.date &&
    (held.status === 'cancelled') === (next.status === 'cancelled') &&
    !differ(held.time, next.time) &&
    !differ(held.endTime, next.endTime);
  if (agree) {
    // A reminder of a moved deadline must not cut it off from the site's, which has its mark and calendar entry.
    const supersedesSourceId = next.supersedesSourceId ?? held.supersedesSourceId;
    // One source can confirm the day that another leaves in doubt, but not a time that only one of them names.
    const settled = held.time === next.time ? 'confirmed' : 'review';
    const status = held.status === next.status ? next.status : settled;
    return { ...(held.time && !next.time ? held : next), status, supersedesSourceId };
  }
  const { endTime: _, ...conflict } = next;
  return { ...conflict, date: null, time: null, status: 'review', detail: CONFLICT };
}

/** The site has already made the change, and its own deadline has a time besides. */
export const isOutdated = (event: DreloEvent, deadline: DreloEvent) =>
  replacedSourceId(event) === deadline.sourceId &&
  event.status !== 'cancelled' &&
  event.date === deadline.date &&
  !event.time;

function isDuplicate(event: DreloEvent, deadline: DreloEvent): boolean {
  const titleOf = ({ title }: DreloEvent) => singleSpaced(title).toLowerCase();
  return (
    event.kind === 'assignment' &&
    !event.supersedesSourceId &&
    event.status !== 'cancelled' &&
    event.courseId === deadline.courseId &&
    event.date === deadline.date &&
    (!event.time || event.time === deadline.time) &&
    (event.sourceId === deadline.sourceId || titleOf(event) === titleOf(deadline))
  );
}
