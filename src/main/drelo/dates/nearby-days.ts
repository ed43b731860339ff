/**
 * Days that a notice names without their month ("by the 14th"), or by their weekday alone ("next Monday"). The day on
 * which it was written tells which date is meant.
 */
import { matchesOf } from './matches.ts';
import {
  datesWritten,
  isListed,
  type Surroundings,
  surroundingsOf,
  weekdayName,
  withoutDates,
} from './quotes.ts';

export interface NearbyDay {
  /** Several where the words leave it open. */
  dates: string[];
  /** The day of the month or the weekday, where it is named. */
  number?: number;
  weekday?: number;
  around: Surroundings;
  /** Its place in the quote. */
  start: number;
  end: number;
}

const DAY_MS = 86_400_000;
const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'];
const KOREAN_WEEKDAYS = '월화수목금토일';

const koreanDay = `[${KOREAN_WEEKDAYS}]`;
const listed = String.raw`${koreanDay}(?=\s?[·,/]\s?${koreanDay}(?:요일|(?![가-힣])))|(?<=${koreanDay}\s?[·,/]\s?)${koreanDay}(?![가-힣])`;
const weekday = `(?:${weekdayName}|${listed})`;
const besideNumber = String.raw`(?:${weekdayName}|${koreanDay}(?=[\s)]))`;
// Behind "the 3rd" in "the 3rd floor" stands a noun, behind a day none.
const besideDay =
  'mon|tue|wed|thu|fri|sat|sun|is|are|was|will|at|in|on|and|or|to|until|till|through|from|for|instead|as|we|you|i|they|please|because|since|before|after|by|between|with|not|but|now|so|of|next';
const englishDay = String.raw`\d\d?(?:st|nd|rd|th)\b(?!\s+(?!(?:${besideDay})(?:[a-z]*day)?\b)[a-z])`;
// "3일 동안" and "3일 전까지" count days, and name none.
const koreanDate = String.raw`\d\d?(?:일(?!\s*(?:간|동안|이내|안에|전|뒤|후|째|차|정도|만에))|(?=\s?\(${koreanDay}\)))`;
const day = String.raw`(?<![\d.:/])(?:${englishDay}|${koreanDate})`;
const namedDay = new RegExp(
  [
    String.raw`(?<first>${weekday})[\s,(]{1,3}(?:the\s+)?(?<second>${day})`,
    String.raw`(?<number>${day})(?:[\s,(]{0,3}(?<beside>${besideNumber}))?`,
    `(?<alone>${weekday})`,
    String.raw`(?<relative>\b(?:the day after tomorrow|tomorrow|today|tonight)\b|(?:내일\s?)?모레|내일|오늘)`,
  ].join('|'),
  'gi',
);

/** "Every Monday" is no date, and "last Monday" none ahead. */
const isNoDate = ({ before, after }: Surroundings) =>
  /(?:every|each|last|매주|격주|지난(?:\s?주)?)\s*$/i.test(before) || /^\s*after next/i.test(after);

const dateOf = (time: number) => new Date(time).toISOString().slice(0, 10);
const weekdayOf = (time: number) => (new Date(time).getUTCDay() + 6) % 7;

function weekdayNamed(word = ''): number | undefined {
  const index = WEEKDAYS.indexOf(word.slice(0, 3).toLowerCase());
  const found = index < 0 ? KOREAN_WEEKDAYS.indexOf(word.charAt(0)) : index;
  return word === '' || found < 0 ? undefined : found;
}

/** How many weeks ahead: "this week", "next week". Undefined where no week is named. */
function weekNamed({ before, after }: Surroundings): number | undefined {
  const words = /(다다음|다음|이번|next|this)\s?(?:주|week)(?:,?\s*on)?[\s(]*$/i.exec(before)?.[1];
  const [, later] = /^\s*(?:of\s+|,\s*)?(next|this) week/i.exec(after) ?? [];
  const named = (words ?? later)?.toLowerCase();
  if (!named) return undefined;
  return { 다다음: 2, 다음: 1, next: 1 }[named] ?? 0;
}

/** The dates from the day of the notice on that a weekday may mean. */
function datesOfWeekday(wanted: number, written: number, around: Surroundings): number[] {
  const today = weekdayOf(written);
  const nearest = written + ((wanted - today + 7) % 7) * DAY_MS;
  const inWeek = (weeks: number) => written + (wanted - today + weeks * 7) * DAY_MS;
  const week = weekNamed(around);
  // Some begin their week on Sunday.
  if (week !== undefined) return today === 6 ? [inWeek(week), inWeek(week + 1)] : [inWeek(week)];
  if (/(?:next|다음)\s*$/i.test(around.before)) return [nearest, inWeek(1)];
  return wanted === today ? [nearest, nearest + 7 * DAY_MS] : [nearest];
}

/** The next such day of a month, and that of each month which the notice names besides. */
function datesOfNumber(wanted: number, written: number, around: Surroundings, months: string[]): number[] {
  const from = new Date(written);
  const inMonth = (ahead: number) => Date.UTC(from.getUTCFullYear(), from.getUTCMonth() + ahead, wanted);
  if (/(?:다음\s?달|내달)\s*$/.test(around.before) || /^\s*(?:of )?next month/i.test(around.after)) {
    return [inMonth(1)];
  }
  const isAhead = (time: number) => time >= written && new Date(time).getUTCDate() === wanted;
  const nearest = [0, 1, 2].map(inMonth).find(isAhead);
  const named = months.map((month) => Date.parse(`${month}-${String(wanted).padStart(2, '0')}`));
  return [...(nearest === undefined ? [] : [nearest]), ...named.filter(isAhead)];
}

/** `written` is the day of the notice, and `year` the one that its dates mean. */
export function nearbyDays(quote: string, written: string, year: number): NearbyDay[] {
  const { words, months } = withoutDates(quote, year);
  let last: NearbyDay | undefined;
  return matchesOf(namedDay, words).flatMap(({ 0: text, index: start, groups = {} }): NearbyDay | [] => {
    const end = start + text.length;
    // "Next Monday and Friday": the second comes after the first.
    const isNext = last?.dates.length === 1 && isListed(words.slice(last.end, start));
    const from = Date.parse((isNext && last?.dates[0]) || written);
    const around = surroundingsOf(words, start, end);
    if (isNoDate(around)) return [];
    const found = (times: number[], named?: { number?: number; weekday?: number }): NearbyDay => {
      last = { dates: [...new Set(times.map(dateOf))], ...named, around, start, end };
      return last;
    };
    const { relative } = groups;
    if (relative) {
      const ahead = /모레|after/i.test(relative) ? 2 : Number(/내일|tomorrow/i.test(relative));
      return found([from + ahead * DAY_MS]);
    }
    const named = weekdayNamed(groups.first ?? groups.beside ?? groups.alone);
    const number = Number.parseInt(groups.second ?? groups.number ?? '', 10) || undefined;
    const onWeekday = named === undefined ? [] : datesOfWeekday(named, from, around);
    if (!number) return found(onWeekday, { weekday: named });
    const dates = datesOfNumber(number, from, around, months);
    // Where the weekday or the week is that of another day, one of them is a slip.
    const isSound = (time: number) =>
      (named === undefined || weekdayOf(time) === named) &&
      (named === undefined || weekNamed(around) === undefined || onWeekday.includes(time));
    return found(dates.every(isSound) ? dates : [...dates, ...onWeekday], { number });
  });
}

/** Whether a date further away may be meant: "a day later, on Thursday" of a deadline in three weeks. */
export const isLike = ({ dates, number, weekday }: NearbyDay, date: string) =>
  dates.includes(date) || number === Number(date.slice(8)) || weekday === weekdayOf(Date.parse(date));

/** "Moved to 2027-04-16" for "moved to Friday", where the words leave no other day. */
export const withDatesInFull = (quote: string, days: readonly NearbyDay[]) =>
  days.reduceRight(
    (text, { dates: [date, other], start, end }) =>
      date && !other ? `${text.slice(0, start)}${date}${text.slice(end)}` : text,
    quote,
  );

/** "The day before, by 5 pm", but not "the day before the exam": that may be any. */
const dayBeside =
  /\bthe day (?:before|after)\b(?! (?:tomorrow|yesterday))(?<noun>\s+(?!(?:by|at|until|instead)\b)[a-z]+)?|(?<that>그\s?)?(?:전날|다음\s?날(?!짜))/i;

export const namesDayBeside = (quote: string) => dayBeside.test(quote);

/** "I'm away on 2027-05-07, so send it on 2027-05-06" for "the day before", where the quote names one day only. */
export function withDayBeside(quote: string, year: number): string {
  const { 0: words, groups } = dayBeside.exec(quote) ?? {};
  if (!words || groups?.noun || (/[가-힣]/.test(words) && !groups?.that)) return quote;
  const [date, other] = datesWritten(quote, year);
  if (!date || other) return quote;
  const ahead = /before|전날/i.test(words) ? -1 : 1;
  return quote.replace(words, dateOf(Date.parse(date) + ahead * DAY_MS));
}
