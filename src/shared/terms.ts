import { type Semester, SemesterSchema, type Term } from '#core/schemas/terms';
import type { Locale } from '#messages/text';
import { kstNow, seoulDate } from './seoul.ts';

export type YearAndSemester = Pick<Term, 'year' | 'semester'>;

export const TERM_KEY_PATTERN = /^(\d{4})-(winter|spring|summer|fall)$/;

export const SEMESTER_LABELS_KO: Record<Semester, string> = {
  spring: '1학기',
  summer: '여름학기',
  fall: '2학기',
  winter: '겨울학기',
};

/** Such as "2026-fall". */
export const termKey = ({ year, semester }: YearAndSemester) => `${year}-${semester}`;

export function parseTermKey(key: string): YearAndSemester | null {
  const match = TERM_KEY_PATTERN.exec(key);
  return match && { year: Number(match[1]), semester: SemesterSchema.parse(match[2]) };
}

export function formatTermLabel({ year, semester }: YearAndSemester, locale: Locale = 'en'): string {
  return locale === 'ko' ? `${year}년 ${SEMESTER_LABELS_KO[semester]}` : `${year} ${semester}`;
}

/** Reads the date's UTC fields: pass `kstNow()` for the semester in Korea. */
export function currentSemesterForDate(date: Date): YearAndSemester {
  const year = date.getUTCFullYear();
  const month = date.getUTCMonth() + 1;
  if (month <= 2) return { year, semester: 'winter' };
  if (month <= 6) return { year, semester: 'spring' };
  return { year, semester: month <= 8 ? 'summer' : 'fall' };
}

/** The term whose published dates hold today; without one, the key of the calendar's semester. */
export function currentTermId(
  terms: readonly Pick<Term, 'id' | 'startsOn' | 'endsOn'>[] = [],
  now = new Date(),
): string {
  const today = seoulDate(now);
  const running = terms.find(
    ({ startsOn, endsOn }) => startsOn && endsOn && startsOn <= today && today <= endsOn,
  );
  return running?.id ?? termKey(currentSemesterForDate(kstNow(now)));
}

/** The years that a term's name gives: "2026-2027 Spring" and "2026/27 Spring" give the two of an academic year. */
export function namedYears(term: string): number[] {
  const [, first, second] = term.match(/(20\d\d)(?:\D+(?:20)?(\d\d)(?!\d))?/) ?? [];
  if (!first) return [];
  const year = Number(first);
  return Number(second) === (year + 1) % 100 ? [year, year + 1] : [year];
}
