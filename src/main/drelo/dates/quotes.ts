// What a quote proves: that it stands in its source, and which dates it names.
import type { DreloSource } from '#contracts/drelo';
import { singleSpaced } from '#shared/plain-words';
import { matchesOf } from './matches.ts';

const SHORTEST_QUOTE = 6;

const MONTHS = 'january february march april may june july august september october november december'.split(
  ' ',
);
const monthName = `(?<name>${MONTHS.map((name) => `${name}|${name.slice(0, 3)}`).join('|')})`;
const yearAfter = String.raw`(?:,?\s+(?<year>20\d\d))?`;

const datePatterns = [
  // It only looks ahead at the day: in "Midterm 1 - 10/21", the day of what seems a date is the date's month.
  /(?<!\d)(?:(?<year>20\d\d)\s*[-./년]\s*)?(?<month>1[0-2]|0?[1-9])\s*[-./월]\s*(?=(?<day>3[01]|[12]\d|0?[1-9])(?!\d))/g,
  new RegExp(String.raw`\b${monthName}\.?\s+(?<day>\d\d?)(?:st|nd|rd|th)?${yearAfter}\b`, 'gi'),
  new RegExp(String.raw`\b(?<day>\d\d?)(?:st|nd|rd|th)?\s+(?:of\s+)?${monthName}${yearAfter}\b`, 'gi'),
];

/** Many candidates quote one long syllabus. The store never changes a source in place. */
const normalTexts = new WeakMap<object, string>();
/** Quotes mostly come in the order of their source, so the search goes on from the last one. */
const lastPlaces = new WeakMap<object, number>();

export function quoted(source: Pick<DreloSource, 'title' | 'text'>, quote: string): boolean {
  if (quote.trim().length < SHORTEST_QUOTE) return false;
  const ahead = source.text.indexOf(quote, lastPlaces.get(source));
  const place = ahead < 0 ? source.text.indexOf(quote) : ahead;
  if (place >= 0) {
    lastPlaces.set(source, place);
    return true;
  }
  const text = normalTexts.get(source) ?? singleSpaced(`${source.title}\n${source.text}`);
  normalTexts.set(source, text);
  return text.includes(singleSpaced(quote));
}

export function validDate(date: string): boolean {
  const time = /^\d{4}-\d\d-\d\d$/.test(date) ? Date.parse(date) : Number.NaN;
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(date);
}

/** The year that a source means where it writes none: its own, or after a December notice the next. */
export function referenceYear({ updatedAt }: DreloSource, date: string): number {
  const isNextYear = updatedAt.slice(5, 7) === '12' && /^\d{4}-0[12]/.test(date);
  return Number(updatedAt.slice(0, 4)) + Number(isNextYear);
}

const monthNumber = (name: string) => MONTHS.findIndex((month) => month.startsWith(name.toLowerCase())) + 1;

export function dateInEvidence(date: string, quote: string, referenceYear: number): boolean {
  const [year, month, day] = date.split('-').map(Number);
  return datePatterns.some((pattern) =>
    matchesOf(pattern, quote).some(
      ({ groups: found = {} }) =>
        Number(found.year ?? referenceYear) === year &&
        (found.name ? monthNumber(found.name) : Number(found.month)) === month &&
        Number(found.day) === day,
    ),
  );
}
