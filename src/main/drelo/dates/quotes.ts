// What a quote proves: that it stands in its source, and which days it names.
import type { DreloSource } from '#contracts/drelo';
import { singleSpaced, withPlainSigns, withWholeWords } from '#shared/plain-words';
import { matchesOf } from './matches.ts';

const SHORTEST_QUOTE = 6;
const DAY_MS = 86_400_000;
const LONGEST_RANGE = 31;
const WORDS_AROUND = 50;

const MONTHS = 'january february march april may june july august september october november december'.split(
  ' ',
);
const monthName = `(?<name>${MONTHS.map((name) => `${name}|${name.slice(0, 3)}`).join('|')})`;
const yearBefore = String.raw`(?:(?<year>20\d\d)\s*[-./년]\s*)?`;
const yearAfter = String.raw`(?:(?:,?\s+|-)(?<year>20\d\d))?`;
const shortMonth = `(?:${MONTHS.map((name) => name.slice(0, 3)).join('|')})`;
const anyMonth = new RegExp(shortMonth, 'i');

// Several days may share one month: "4월 20일(월), 22일(수)", "4월 13, 20, 27일", "April 20 and 22".
const nextDay = String.raw`\D{1,15}\d\d?\s*(?:일|\([월화수목금토일]\))`;
const listedDay = String.raw`\s?[,·]\s?\d\d?(?=(?:\s?[,·]\s?\d\d?){0,9}\s?일)`;
const nextDays = new RegExp(`(?:${listedDay}|${nextDay}){0,9}`, 'y');
const englishDay = String.raw`\d\d?(?:st|nd|rd|th)?`;
const and = String.raw`(?:\s*\([a-z]+\.?\))?\s*(?:,|&|and|to|until|through|[-–—~])\s*(?:and\s+)?(?:the\s+)?`;
const englishDays = String.raw`(?<days>${englishDay}(?:${and}${englishDay}(?![\d:/]|\s*[ap]\.?m)){0,9})`;

const datePatterns = [
  // It only looks ahead at the day: in "Midterm 1 - 10/21", the day of what seems a date is the date's month.
  String.raw`(?<!\d)${yearBefore}(?<month>1[0-2]|0?[1-9])\s*[-./월]\s*(?=(?<days>\d\d?)(?!\d|:\d|\s*교시))`,
  String.raw`\b${monthName}(?:\.\s*|\s+)${englishDays}${yearAfter}(?!\w)`,
  String.raw`\b${englishDays}(?:\s+(?:of\s+)?|-)${monthName}${yearAfter}(?!\w)`,
].map((pattern) => new RegExp(pattern, 'gi'));

const endsWithMonth = new RegExp(String.raw`(?:[/월]|${shortMonth}[a-z]*\.?)\s*$`, 'i');
const beginsWithDay = new RegExp(String.raw`^\d\d?\s(?:of\s)?${shortMonth}`, 'i');

/** The hyphen of "10/5-7", "May 4-8" and "4-8 May" stands between two days, not behind a month. */
function isBetweenDays(quote: string, start: number, end: number): boolean {
  const { before, after } = surroundingsOf(quote, start, end);
  return endsWithMonth.test(before) || beginsWithDay.test(after);
}

/** Not the year of another date. */
const yearAlone = new RegExp(
  String.raw`(?<!\d|\d(?:st|nd|rd|th)?,?\s|${shortMonth}[a-z]*\.?,?\s)20\d\d(?!\d|\s*[-./년]\s*\d)`,
  'i',
);

/** Between two days that are named together, and between the first and the last of a range. */
const [listSign, rangeSign] = [
  '[-–—~,·&]|부터|및|[와과]|and|to|until|through',
  '[-–—~]|부터|to|until|through',
].map(
  (signs) =>
    new RegExp(
      String.raw`^(?:st|nd|rd|th|일)?\s*(?:\([^()]{1,9}\))?\s*(?:${signs})\s*(?:and\s+)?(?:the\s+)?$`,
      'i',
    ),
) as [RegExp, RegExp];

/** Whether two days with these words between them are named in one breath. */
export const isListed = (between: string) => listSign.test(between);

/** What the site shows as struck out. A "~~" that only lengthens a friendly word has no letter behind it. */
const struckOut = /~~(?=[^\s~])[^~]*(?:~[^~]+)*~~/g;

/** Many candidates quote one long syllabus. The store never changes a source in place. */
const normalTexts = new WeakMap<object, string>();
const wholeTexts = new WeakMap<object, string>();
/** Quotes mostly come in the order of their source, so the search goes on from the last one. */
const lastPlaces = new WeakMap<object, number>();

const number = /\d+/g;

type Text = Pick<DreloSource, 'title' | 'text'>;

function normalText(source: Text): string {
  const text = normalTexts.get(source) ?? singleSpaced(withPlainSigns(`${source.title}\n${source.text}`));
  normalTexts.set(source, text);
  return text;
}

/** Without the hyphens at which lines have divided its words. */
function wholeText(source: Text): string {
  const text = wholeTexts.get(source) ?? withWholeWords(normalText(source));
  wholeTexts.set(source, text);
  return text;
}

export function quoted(source: Text, quote: string): boolean {
  if (quote.trim().length < SHORTEST_QUOTE) return false;
  const ahead = source.text.indexOf(quote, lastPlaces.get(source));
  const place = ahead < 0 ? source.text.indexOf(quote) : ahead;
  if (place >= 0) {
    lastPlaces.set(source, place);
    return true;
  }
  const words = singleSpaced(withPlainSigns(quote));
  return normalText(source).includes(words) || wholeText(source).includes(withWholeWords(words));
}

const standingTexts = new WeakMap<object, string | undefined>();

/** The text with blanks for what is struck out. Undefined where nothing is. */
function standingText(source: Text): string | undefined {
  if (!standingTexts.has(source)) {
    const blank = (struck: string) => '\0'.repeat(struck.length);
    const isStruck = source.text.includes('~~');
    standingTexts.set(source, isStruck ? normalText(source).replace(struckOut, blank) : undefined);
  }
  return standingTexts.get(source);
}

/** The quote without what its source has struck out, also where the quote begins or ends inside of that. */
export function standingWords(source: Text, quote: string): string {
  const words = withPlainSigns(quote);
  const standing = standingText(source);
  if (standing === undefined) return words;
  const wanted = singleSpaced(words);
  if (standing.includes(wanted)) return words;
  const place = normalText(source).indexOf(wanted);
  return standing.slice(place, place + wanted.length).replace(/\0+/g, ' ');
}

/** 30 February would be a day in March. */
export const validDate = (date: string) =>
  /^\d{4}-\d\d-\d\d$/.test(date) && new Date(date).getUTCDate() === Number(date.slice(8));

/** The year that a source means where it writes none: its own, or the next for a month that lies far behind. */
export function referenceYear({ updatedAt }: Pick<DreloSource, 'updatedAt'>, date: string): number {
  const monthsBack = Number(updatedAt.slice(5, 7)) - Number(date.slice(5, 7));
  return Number(updatedAt.slice(0, 4)) + Number(monthsBack > 5);
}

const monthNumber = (name: string) => MONTHS.findIndex((month) => month.startsWith(name.toLowerCase())) + 1;

const twoDigits = (value: number) => String(value).padStart(2, '0');

interface WrittenDay {
  date: string;
  start: number;
  end: number;
}

/** Most quotes name no English month, and so need one of the patterns only. */
const patternsFor = (quote: string) => (anyMonth.test(quote) ? datePatterns : datePatterns.slice(0, 1));

/** Several questions are asked of one quote in a row. */
let lastRead = { quote: '', year: 0, days: [] as WrittenDay[] };

/** The days that a quote writes out, each with its place. */
function writtenDays(quote: string, referenceYear: number): WrittenDay[] {
  if (lastRead.quote !== quote || lastRead.year !== referenceYear) {
    const days = patternsFor(quote).flatMap((pattern) => daysWritten(pattern, quote, referenceYear));
    lastRead = { quote, year: referenceYear, days };
  }
  return lastRead.days;
}

function daysWritten(pattern: RegExp, quote: string, referenceYear: number): WrittenDay[] {
  const matches = matchesOf(pattern, quote);
  if (matches.length === 0) return [];
  const usualYear = String(referenceYear);
  // "The midterm of 2025 was on April 22" speaks of no other year.
  const isOfOtherYear = quote.includes('20') && !quote.includes(usualYear) && yearAlone.test(quote);
  const mayListDays = quote.includes('일') || quote.includes('(');
  return matches.flatMap(({ 0: text, index, groups: { year, name, month, days = '' } = {} }) => {
    if (!year && isOfOtherYear) return [];
    const place = index + (name ? text.indexOf(days) : text.length);
    if (!name && !year && text.includes('-') && isBetweenDays(quote, index, place)) return [];
    const written = !name && mayListDays ? days + nextDaysAt(quote, place + days.length) : days;
    const yearAndMonth = `${year ?? usualYear}-${twoDigits(name ? monthNumber(name) : Number(month))}`;
    return matchesOf(number, written).map(({ 0: day, index: inside }, order) => ({
      date: `${yearAndMonth}-${twoDigits(Number(day))}`,
      start: order === 0 ? index : place + inside,
      end: place + inside + day.length,
    }));
  });
}

function nextDaysAt(quote: string, place: number): string {
  nextDays.lastIndex = place;
  return nextDays.exec(quote)?.[0] ?? '';
}

/** The words on both sides of a date. */
export type Surroundings = Record<'before' | 'after', string>;

export const surroundingsOf = (text: string, start: number, end: number): Surroundings => ({
  before: text.slice(Math.max(0, start - WORDS_AROUND), start),
  after: text.slice(end, end + WORDS_AROUND),
});

/** `counts` can refuse a place where the date stands. */
export const dateInEvidence = (
  date: string,
  quote: string,
  referenceYear: number,
  counts: (around: Surroundings) => boolean = () => true,
) =>
  writtenDays(quote, referenceYear).some(
    ({ start, end, ...day }) => day.date === date && counts(surroundingsOf(quote, start, end)),
  );

export const weekdayName = String.raw`(?:[월화수목금토일]요일|\b(?:mon|tues?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?|sun)(?:day)?\b)`;
const blankWithWeekday = new RegExp(
  String.raw`(?:${weekdayName}[\s.,(]{0,3}(?:the\s+)?)?\0+(?:st|nd|rd|th|일)?(?:,?\s*(?:\([^()]{1,9}\)|${weekdayName}))?`,
  'gi',
);

/** The quote with blanks for the dates that it writes out and their weekdays, and the months (YYYY-MM) of these. */
export function withoutDates(quote: string, referenceYear: number) {
  const dates = writtenDays(quote, referenceYear);
  if (dates.length === 0) return { words: quote, months: [] };
  const blanked = dates.reduce(
    (text, { start, end }) => text.slice(0, start) + '\0'.repeat(end - start) + text.slice(end),
    quote,
  );
  const months = [...new Set(dates.map(({ date }) => date.slice(0, 7)))];
  return { words: blanked.replace(blankWithWeekday, (found) => ' '.repeat(found.length)), months };
}

/** Each once. */
export const datesWritten = (quote: string, referenceYear: number) => [
  ...new Set(writtenDays(quote, referenceYear).map(({ date }) => date)),
];

export const namesAnyDate = (quote: string) =>
  patternsFor(quote).some((pattern) => matchesOf(pattern, quote).length > 0);

/**
 * The days that the quote names in one breath with this one: "4월 13, 20, 27일", "April 20-24". Of a range, also the
 * weekdays that it doesn't write out.
 */
export function daysNamedWith(date: string, quote: string, referenceYear: number): string[] {
  const rows: string[][] = [];
  let last: WrittenDay | undefined;
  const days = writtenDays(quote, referenceYear);
  for (const day of days.toSorted((one, other) => one.start - other.start)) {
    const between = last && quote.slice(last.end, day.start);
    if (last && between !== undefined && isListed(between)) {
      if (rangeSign.test(between)) rows.at(-1)?.push(...weekdaysBetween(last.date, day.date));
      rows.at(-1)?.push(day.date);
    } else rows.push([day.date]);
    last = day;
  }
  return rows.find((row) => row.includes(date)) ?? [];
}

function weekdaysBetween(first: string, last: string): string[] {
  const count = (Date.parse(last) - Date.parse(first)) / DAY_MS - 1;
  if (!(count > 0 && count < LONGEST_RANGE)) return [];
  const days = Array.from(
    { length: count },
    (_, index) => new Date(Date.parse(first) + (index + 1) * DAY_MS),
  );
  return days.filter((day) => day.getUTCDay() % 6 !== 0).map((day) => day.toISOString().slice(0, 10));
}
