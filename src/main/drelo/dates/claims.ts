// What single sources say, as far as their quotes prove it.
import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { normalized } from '#shared/plain-words';
import { seoulDate } from '#shared/seoul';
import { digest } from '../../local/digest.ts';
import { isoTime } from '../source.ts';
import {
  type ClockRange,
  calendarRanges,
  namesAnyTime,
  timeInEvidence,
  timesInDigits,
} from './clock-times.ts';
import { isDeniedOn, isDoubted, isForeignTime, withoutDeniedTimes } from './denials.ts';
import { isNamed } from './naming.ts';
import { type NearbyDay, nearbyDays, withDatesInFull } from './nearby-days.ts';
import {
  dateInEvidence,
  daysNamedWith,
  namesAnyDate,
  quoted,
  referenceYear,
  type Surroundings,
  standingWords,
  validDate,
} from './quotes.ts';
import type { Candidate } from './schemas.ts';

/** One event as one source tells it. */
export interface Claim {
  event: DreloEvent;
  /** When its source was written. */
  at: number;
  /** The assignment whose deadline it speaks of. */
  assignment?: DreloSource;
  /** The model and the words agree on that assignment, so that the claim may replace its deadline. */
  isAgreed: boolean;
  /** Its source is an announcement, not a syllabus. */
  isNotice: boolean;
  /** It gives no date and leaves the known one as it is: a new room, another hour. */
  keepsDate: boolean;
  /** What the model says without proof ("same time"). The event is settled where an earlier source says it too. */
  unproven?: { date?: string; time?: string };
}

export const eventId = (courseId: string, key: string) => `event:${courseId}:${digest(key).slice(0, 20)}`;

/** Whether the site itself states a deadline for it. */
const hasDeadline = ({ kind, available, dueAt }: DreloSource) =>
  kind === 'assignment' && available && Boolean(dueAt);

/** Leaves out what quotes no source of the course. */
export function readClaims(candidates: readonly Candidate[], sources: readonly DreloSource[]): Claim[] {
  const byId = new Map(sources.map((source) => [source.id, source]));
  const assignments = sources.filter(hasDeadline);
  const byTitle = new Map(assignments.map((assignment) => [normalized(assignment.title), assignment]));
  const claims = candidates.flatMap((candidate): Claim | [] => {
    const { title, evidence, supersedesSourceId } = candidate;
    const source = byId.get(candidate.sourceId);
    // An assignment's own date is known without the model.
    if (!source?.available || hasDeadline(source) || !quoted(source, evidence)) return [];
    const { event, unproven } = provenEvent(candidate, source);
    // A change that names neither day nor hour puts the known date in doubt.
    const isHarmless = () => (event.time ? !isDoubted(evidence) : !candidate.time && !supersedesSourceId);
    const keepsDate = !candidate.date && candidate.status === 'confirmed' && isHarmless();
    const isNotice = source.kind === 'announcement';
    const at = Date.parse(source.updatedAt);
    const claim = { event, at, isNotice, keepsDate, isAgreed: false, unproven };

    const earlier = byId.get(supersedesSourceId ?? '');
    const namesake = byTitle.get(normalized(title));
    if (earlier && hasDeadline(earlier)) {
      if (isNamed(earlier, title, `${source.title}\n${evidence}`, assignments)) {
        return { ...claim, assignment: earlier, isAgreed: isNotice };
      }
      // A slip of the model must not move another assignment's deadline.
      return { ...claim, event: { ...event, status: 'review' }, assignment: namesake };
    }
    const isChange = earlier?.courseId === source.courseId && earlier.updatedAt <= source.updatedAt;
    event.supersedesSourceId = isChange ? earlier.id : null;
    return { ...claim, assignment: namesake, isAgreed: isChange && isNotice && Boolean(namesake) };
  });
  return forEachClass(claims, byId);
}

/** A notice that names several days without class is an event on each, also where the model returns the first alone. */
function forEachClass(claims: Claim[], sources: Map<string, DreloSource>): Claim[] {
  const dayOf = ({ sourceId, date }: DreloEvent) => `${sourceId} ${date}`;
  const known = new Set(claims.flatMap(({ event }) => (event.kind === 'class' ? dayOf(event) : [])));
  return claims.flatMap((claim) => {
    const { date, kind, status, sourceId, evidence } = claim.event;
    const source = sources.get(sourceId);
    if (!source || !date || kind !== 'class' || status !== 'cancelled') return claim;
    const days = daysNamedWith(date, datedWords(source, evidence).dated, referenceYear(source, date));
    const others = days.map((day) => ({ ...claim, event: { ...claim.event, date: day } }));
    const missing = others.filter(({ event }) => !known.has(dayOf(event)));
    for (const { event } of missing) known.add(dayOf(event));
    return [claim, ...missing];
  });
}

/** The quote as it stands, with its dates in full, and the days that it names without their month. */
function datedWords(source: DreloSource, evidence: string) {
  const words = standingWords(source, evidence);
  const written = isoTime(source.updatedAt);
  const day = written && seoulDate(written);
  const days = day ? nearbyDays(words, day, referenceYear(source, day)) : [];
  // A weekday in a syllabus is that of any week.
  return { words, days, dated: source.kind === 'announcement' ? withDatesInFull(words, days) : words };
}

type DatedWords = ReturnType<typeof datedWords>;

function proofOfDate(candidate: Candidate, source: DreloSource, { dated, days }: DatedWords) {
  const { date, status, evidence } = candidate;
  if (!date || !validDate(date)) return 'denied';
  const year = referenceYear(source, date);
  const counts = (around: Surroundings) => !isDeniedOn(around, candidate);
  // "No class on April 20" is what proves a cancellation.
  const isProven =
    status === 'cancelled'
      ? daysNamedWith(date, dated, year).length > 0
      : dateInEvidence(date, dated, year, counts);
  if (isProven) return 'proven';
  const mayMean = ({ dates, number, around }: NearbyDay) =>
    (dates.includes(date) || number === Number(date.slice(8))) && counts(around);
  const isOpen = days.length === 0 && !namesAnyDate(evidence);
  return isOpen || days.some(mayMean) ? 'possible' : 'denied';
}

/** The event as far as its quote proves it. A date that the quote leaves open is shown for review. */
function provenEvent(candidate: Candidate, source: DreloSource): Pick<Claim, 'event' | 'unproven'> {
  const { key, kind, evidence, detail, status } = candidate;
  const quote = datedWords(source, evidence);
  const { words, dated } = quote;
  const proof = proofOfDate(candidate, source, quote);
  const date = proof === 'denied' ? null : candidate.date;
  const clocks = timesInDigits(withoutDeniedTimes(words));
  const ranges = calendarRanges(clocks);
  const isForeign = isForeignTime(words);
  const showsTime = (time: string) => !isForeign && timeInEvidence(time, clocks, ranges);
  const time = candidate.time && showsTime(candidate.time) ? candidate.time : null;
  const isTimeProven = time === candidate.time;
  const isCertain = status === 'cancelled' || (!isForeign && !isInDoubt(date, dated, source));
  const isDateProven = !candidate.date || proof === 'proven';
  const stands = isDateProven && isTimeProven && isCertain;
  const endTime = time && kind !== 'assignment' && endOf(time, ranges);
  const mayBeKnown = status === 'confirmed' && isCertain && date && (isTimeProven || !namesAnyTime(clocks));
  return {
    event: {
      id: eventId(source.courseId, key),
      courseId: source.courseId,
      sourceId: source.id,
      title: titleOf(candidate),
      date,
      time,
      ...(endTime && { endTime }),
      kind,
      status: stands && (date || status === 'cancelled') ? status : 'review',
      evidence,
      detail,
      supersedesSourceId: null,
    },
    ...(mayBeKnown &&
      !stands && {
        unproven: {
          ...(!isDateProven && { date }),
          ...(!isTimeProven && candidate.time && { time: candidate.time }),
        },
      }),
  };
}

/** Not where another date is in doubt: "The midterm is on April 22, the final tentatively on June 15." */
function isInDoubt(date: string | null, words: string, source: DreloSource): boolean {
  if (!isDoubted(words)) return false;
  const concerns = (sentence: string) =>
    !date || !namesAnyDate(sentence) || dateInEvidence(date, sentence, referenceYear(source, date));
  return words
    .split(/(?<=[.!?])\s+(?=\p{L})|\n+/u)
    .some((sentence) => isDoubted(sentence) && concerns(sentence));
}

const saysNoClass = /no (?:class|lecture)|cancel|휴강|취소|없|쉬|쉽/i;

/** A student must never take a cancelled class for one that takes place. */
function titleOf({ title, kind, status, evidence }: Candidate): string {
  if (kind !== 'class' || status !== 'cancelled' || saysNoClass.test(title)) return title;
  return `${/[가-힣]/.test(evidence) ? '휴강' : 'No class'}: ${title}`;
}

/** Undefined when the quote names several ends for this start. */
function endOf(time: string, ranges: ClockRange[]): string | undefined {
  const ends = ranges.filter(({ start, end }) => start === time && end > time).map(({ end }) => end);
  return ends.every((end) => end === ends[0]) ? ends[0] : undefined;
}
