// What the quote of an event proves of its date and time.
import type { DreloSource } from '#contracts/drelo';
import { seoulDate } from '#shared/seoul';
import { isoTime } from '../source.ts';
import {
  type ClockRange,
  calendarRanges,
  namesAnyTime,
  timeInEvidence,
  timesInDigits,
} from './clock-times.ts';
import {
  deniesAnything,
  isDeniedOn,
  isDoubted,
  isForeignTime,
  speaksOfPast,
  withoutDeniedTimes,
} from './denials.ts';
import {
  isLike,
  type NearbyDay,
  namesDayBeside,
  nearbyDays,
  withDatesInFull,
  withDayBeside,
} from './nearby-days.ts';
import {
  dateInEvidence,
  daysNamedWith,
  namesAnyDate,
  referenceYear,
  type Surroundings,
  standingWords,
  validDate,
} from './quotes.ts';
import type { Candidate } from './schemas.ts';

/** What the model says beyond the quote ("same time"). It is certain where an earlier source says it too. */
export interface Unproven {
  date: string | null;
  time: string | null;
}

interface Proof {
  /** Also one that the quote leaves open. Null where the quote speaks of other days. */
  date: string | null;
  time: string | null;
  endTime?: string;
  /** The quote proves all that the model says of date and time. */
  isProven: boolean;
  /** The quote takes nothing back. */
  isCertain: boolean;
  /** Undefined where the quote speaks of another date or time. */
  unproven?: Unproven;
}

export function proofOf(candidate: Candidate, source: DreloSource): Proof {
  const { kind, evidence, status } = candidate;
  const quote = datedWords(source, evidence);
  const ofDate = proofOfDate(candidate, source, quote);
  const date = ofDate === 'denied' ? null : candidate.date;
  const times = timesInDigits(quote.words);
  const clocks = deniesAnything(quote.words) ? withoutDeniedTimes(times) : times;
  const ranges = calendarRanges(clocks);
  const isForeign = isForeignTime(quote.words);
  const showsTime = candidate.time && !isForeign && timeInEvidence(candidate.time, clocks, ranges);
  const time = showsTime ? candidate.time : null;
  const openTime = time !== candidate.time && !namesAnyTime(clocks) ? candidate.time : null;
  const isOpen = date && (time === candidate.time || openTime);
  return {
    date,
    time,
    endTime: time && kind !== 'assignment' ? endOf(time, ranges) : undefined,
    isProven: time === candidate.time && (!candidate.date || ofDate === 'proven'),
    isCertain: status === 'cancelled' || (!isForeign && !isInDoubt(date, quote, source)),
    unproven: isOpen ? { date: ofDate === 'possible' ? date : null, time: openTime } : undefined,
  };
}

/**
 * The quote as it stands, the days that it names without their month, and the quote with these in full. Most quotes
 * prove their date as they stand, so the rest is found when it is asked for.
 */
export function datedWords(source: DreloSource, evidence: string) {
  const words = standingWords(source, evidence);
  let found: NearbyDay[] | undefined;
  const written = () => seoulDate(isoTime(source.updatedAt) || 0);
  const days = () => {
    const day = written();
    found ??= nearbyDays(words, day, referenceYear(source, day));
    return found;
  };
  const inFull = () => {
    // A weekday in a syllabus is that of any week.
    if (source.kind !== 'announcement') return words;
    return withDayBeside(withDatesInFull(words, days()), referenceYear(source, written()));
  };
  return { words, days, inFull };
}

type DatedWords = ReturnType<typeof datedWords>;

function proofOfDate(candidate: Candidate, source: DreloSource, { words, days, inFull }: DatedWords) {
  const { date, status, evidence } = candidate;
  if (!date || !validDate(date)) return 'denied';
  const year = referenceYear(source, date);
  const mayBeDenied = deniesAnything(words);
  const counts = (around: Surroundings) => !mayBeDenied || !isDeniedOn(around, candidate);
  // "No class on April 20" is what proves a cancellation.
  const isProvenBy = (quote: string) =>
    status === 'cancelled'
      ? daysNamedWith(date, quote, year).length > 0
      : dateInEvidence(date, quote, year, counts);
  if (isProvenBy(words) || isProvenBy(inFull())) return 'proven';
  const mayMean = (day: NearbyDay) => isLike(day, date) && counts(day.around);
  const isOpen = namesDayBeside(words) || (days().length === 0 && !namesAnyDate(evidence));
  return isOpen || days().some(mayMean) ? 'possible' : 'denied';
}

/** Not where another date is in doubt: "The midterm is on April 22, the final tentatively on June 15." */
function isInDoubt(date: string | null, { words, inFull }: DatedWords, source: DreloSource): boolean {
  if (!isDoubted(words)) return false;
  const mayMeanIt = (text: string) =>
    !date || !namesAnyDate(text) || dateInEvidence(date, text, referenceYear(source, date));
  const sentences = inFull().split(/(?<=[.!?])\s+(?=\p{L})|\n+/u);
  return sentences.some((sentence, index) => {
    if (!isDoubted(sentence) || !mayMeanIt(sentence)) return false;
    // "April 15 was last year's date. It is due on April 22": only a date named before can be the old one.
    return !speaksOfPast(sentence) || mayMeanIt(sentences.slice(0, index + 1).join(' '));
  });
}

/** Undefined when the quote names several ends for this start. */
function endOf(time: string, ranges: ClockRange[]): string | undefined {
  const ends = ranges.filter(({ start, end }) => start === time && end > time).map(({ end }) => end);
  return ends.every((end) => end === ends[0]) ? ends[0] : undefined;
}
