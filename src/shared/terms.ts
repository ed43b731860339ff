import { type Semester, SemesterSchema, type Term } from '#core/schemas/terms';
import type { Locale } from '#messages/text';

export type YearAndSemester = Pick<Term, 'year' | 'semester'>;

export const TERM_KEY_PATTERN = /^(\d{4})-(winter|spring|summer|fall)$/;

export const SEMESTER_LABELS_KO: Record<Semester, string> = {
  spring: '1학기',
  summer: '여름학기',
  fall: '2학기',
  winter: '겨울학기',
};

/** Days of Seoul (YYYY-MM-DD), both included. */
export interface Days {
  startsOn: string;
  endsOn: string;
}

/** Such as "2026-fall". */
export const termKey = ({ year, semester }: YearAndSemester) => `${year}-${semester}`;

export function parseTermKey(key: string): YearAndSemester | null {
  const match = TERM_KEY_PATTERN.exec(key);
  return match && { year: Number(match[1]), semester: SemesterSchema.parse(match[2]) };
}

export function formatTermLabel({ year, semester }: YearAndSemester, locale: Locale = 'en'): string {
  return locale === 'ko' ? `${year}년 ${SEMESTER_LABELS_KO[semester]}` : `${year} ${semester}`;
}

/** The first and the last month of each. */
const MONTHS: Record<Semester, [number, number]> = {
  winter: [1, 2],
  spring: [3, 6],
  summer: [7, 8],
  fall: [9, 12],
};

/** Reads the date's UTC fields: pass `kstNow()` for the semester in Korea. */
export function currentSemesterForDate(date: Date): YearAndSemester {
  const month = date.getUTCMonth() + 1;
  const semester = SemesterSchema.options.find(
    (each) => month >= MONTHS[each][0] && month <= MONTHS[each][1],
  );
  return { year: date.getUTCFullYear(), semester: semester ?? 'winter' };
}

/** The semester that runs or, in the holidays, comes. Reads the date's UTC fields too. */
export const comingSemester = (date: Date): YearAndSemester => ({
  year: date.getUTCFullYear(),
  semester: date.getUTCMonth() < 6 ? 'spring' : 'fall',
});

export function monthsOf({ year, semester }: YearAndSemester): Days {
  const [first, last] = MONTHS[semester].map((month) => `${year}-${String(month).padStart(2, '0')}`);
  const lastDay = new Date(Date.UTC(year, MONTHS[semester][1], 0)).getUTCDate();
  return { startsOn: `${first}-01`, endsOn: `${last}-${lastDay}` };
}

/** For sorting. */
export const latestFirst = (one: YearAndSemester, other: YearAndSemester) =>
  monthsOf(other).startsOn.localeCompare(monthsOf(one).startsOn);

const SEASON_NAMES = {
  spring: /spring|봄|1\s*학기/i,
  summer: /summer|여름|하계/i,
  fall: /fall|autumn|가을|2\s*학기/i,
  winter: /winter|겨울|동계/i,
};

/** What a site's own name for a term says. */
export const namedSeason = (term: string): Semester | undefined =>
  SemesterSchema.options.find((semester) => SEASON_NAMES[semester].test(term));

const partNumbers = (term: string) => term.match(/(?<!\d)[1-4](?!\d)/g) ?? [];

/** "Term 2", "Sem 2". */
export const isLaterPart = (term: string) => Number(partNumbers(term)[0]) > 1;

/** Whether a site's term is named after one semester or quarter: "Fall 2026", "2026-2", but not "Full Year 2026/27". */
export function isPartOfYear(term: string): boolean {
  const seasons = SemesterSchema.options.filter((semester) => SEASON_NAMES[semester].test(term));
  return Math.max(seasons.length, partNumbers(term).length) === 1;
}

/** The years that a term's name gives: "2026-2027 Spring" and "2026/27 Spring" give the two of an academic year. */
export function namedYears(term: string): number[] {
  const [, first, second] = term.match(/(20\d\d)(?:\D+(?:20)?(\d\d)(?!\d))?/) ?? [];
  if (!first) return [];
  const year = Number(first);
  return Number(second) === (year + 1) % 100 ? [year, year + 1] : [year];
}
