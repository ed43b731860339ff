// What a quote proves: that it stands in its source, and which dates it names.
import type { DreloSource } from '#contracts/drelo';
import { singleSpaced, withPlainSigns } from '#shared/plain-words';
import { matchesOf } from './matches.ts';

const SHORTEST_QUOTE = 6;

const MONTHS = 'january february march april may june july august september october november december'.split(
  ' ',
);
const monthName = `(?<name>${MONTHS.map((name) => `${name}|${name.slice(0, 3)}`).join('|')})`;
const yearBefore = String.raw`(?:(?<year>20\d\d)\s*[-./년]\s*)?`;
const yearAfter = String.raw`(?:(?:,?\s+|-)(?<year>20\d\d))?`;
// The hyphen of "10/5-7" stands between two days.
const afterMonth = String.raw`(?:[./월]|(?<![/월]\s*\d\d?\s*)-)`;

// Several days may share one month: "4월 20일(월), 22일(수)", "April 20 and 22".
const nextDay = String.raw`\D{1,15}\d\d?\s*(?:일|\([월화수목금토일]\))`;
const days = String.raw`(?<days>\d\d?(?!\d|:\d|\s*교시)(?:${nextDay}){0,5})`;
const englishDay = String.raw`\d\d?(?:st|nd|rd|th)?`;
const and = String.raw`(?:\s*\([a-z]+\.?\))?\s*(?:,|&|and|to|until|[-–—~])\s*(?:and\s+)?`;
const englishDays = String.raw`(?<days>${englishDay}(?:${and}${englishDay}(?![\d:/]|\s*[ap]\.?m)){0,5})`;

const datePatterns = [
  // It only looks ahead at the day: in "Midterm 1 - 10/21", the day of what seems a date is the date's month.
  String.raw`(?<!\d)${yearBefore}(?<month>1[0-2]|0?[1-9])\s*${afterMonth}\s*(?=${days})`,
  String.raw`\b${monthName}(?:\.\s*|\s+)${englishDays}${yearAfter}\b`,
  String.raw`\b${englishDays}(?:\s+(?:of\s+)?|-)${monthName}${yearAfter}\b`,
].map((pattern) => new RegExp(pattern, 'gi'));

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
  const text = normalTexts.get(source) ?? singleSpaced(withPlainSigns(`${source.title}\n${source.text}`));
  normalTexts.set(source, text);
  return text.includes(singleSpaced(withPlainSigns(quote)));
}

export function validDate(date: string): boolean {
  const time = /^\d{4}-\d\d-\d\d$/.test(date) ? Date.parse(date) : Number.NaN;
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(date);
}

/** The year that a source means where it writes none: its own, or the next for a month that lies far behind. */
export function referenceYear({ updatedAt }: DreloSource, date: string): number {
  const [year = 0, month = 0] = updatedAt.split('-').map(Number);
  return year + Number(month - Number(date.slice(5, 7)) > 5);
}

const monthNumber = (name: string) => MONTHS.findIndex((month) => month.startsWith(name.toLowerCase())) + 1;

export function dateInEvidence(date: string, quote: string, referenceYear: number): boolean {
  const [year, month, day] = date.split('-').map(Number);
  return datePatterns.some((pattern) =>
    matchesOf(pattern, quote).some(
      ({ groups: found = {} }) =>
        Number(found.year ?? referenceYear) === year &&
        (found.name ? monthNumber(found.name) : Number(found.month)) === month &&
        found.days?.match(/\d+/g)?.some((number) => Number(number) === day),
    ),
  );
}
