// What a quote itself takes back: whatever the model makes of it, that never confirms a date.
import type { Surroundings } from './quotes.ts';
import type { Candidate } from './schemas.ts';

const past = /last (?:year|semester|term)|작년|지난해|지난\s?학기/i;
const doubts = new RegExp(
  [
    past.source,
    'tentative|provisional|subject to change|not (?:yet )*(?:certain|fixed|final|confirmed|decided|settled)',
    // Not "the quiz of 20 May moves".
    String.raw`(?<!\d(?:th|st|nd|rd)? |of )(?:may|might|could) (?:still |yet |be )*(?:change|move|shift|postpone|reschedule)`,
    String.raw`변동(?!\s*(?:사항)?[은이]?\s*없)|잠정|미확정|확정\S*(?: [것건]\S*)* ?(?:않|아니|아닙|못)`,
    '(?:변경|연기|조정)될 수|바뀔 수',
  ].join('|'),
  'i',
);
/** "The room may change" and "you may change your topic" leave the date as it is. */
const otherDoubts =
  /(?:room|venue|location|seats?|장소|강의실|교실|좌석)[은는이가의]?\s(?:is |are |assignments? )?(?:tentative|subject to|may|might|could|변동|변경될|바뀔)|\b(?:you|we|they|students|groups?) (?:may|might|could)/gi;

export const isDoubted = (quote: string) =>
  doubts.test(quote) && doubts.test(quote.replace(otherDoubts, ' '));

/** "That was last year's date". */
export const speaksOfPast = (sentence: string) => past.test(sentence);

const foreignZone =
  /\d\s*(?:[AaPp]\.?[Mm]\.?)?\s*\(?(?:[ECMP][SD]?T|(?:UTC|GMT)(?!\s*\+\s*0?9)|BST|CES?T|AE[SD]T|IST|SGT)(?![A-Za-z])/;
const foreignTime =
  /(?<=eastern|pacific|central|mountain|local|york|london|paris|berlin|beijing) time(?!\w)|(?<=(?:현지|미국|동부|서부|영국|유럽|중국)\s*)시[간각]/i;

/** Its clock times are those of another country. */
export const isForeignTime = (quote: string) =>
  (foreignZone.test(quote) || foreignTime.test(quote)) && !/\bKST\b|Seoul|Korea|한국|서울/.test(quote);

/** Most quotes deny nothing, and need none of the patterns below. */
export const deniesAnything = (quote: string) => /instead|rather|\bnot?\b|대신|아니|없/i.test(quote);

/** "23:59" in "at 14:00 instead of 23:59". */
const deniedTime =
  /\b(?:instead of|rather than|not(?: at)?|no longer(?: at)?)\s+\d\d?(?::\d\d)?\s*(?:[ap]\.?m\b\.?)?|\d\d?\s*(?::\d\d|시(?:\s*\d\d?\s*분)?)\s*(?:[ap]m\s*)?(?:이?\s*아니|대신)/gi;

export const withoutDeniedTimes = (quote: string) => quote.replace(deniedTime, ' ');

/** "April 29 instead of April 22", "4월 22일이 아니라". */
const otherDay = /\b(?:instead of|rather than|(?:not|no longer)(?: due)?(?: on)?)\s+(?:[a-z]+day,?\s+)?$/i;
const otherDayAfter = /^일?\s*(?:\([^()]{1,9}\))?\s*이?\s*(?:대신|아니)/;

/** "There is no quiz on April 22", "4월 22일에는 퀴즈가 없습니다". */
const noneOn = /\bno ((?:[a-z-]+ ){1,3})on\s+(?:[a-z]+day,?\s+)?$/i;
const noneAfter = /^일?\s*(?:\([^()]{1,9}\))?\s*(?:에는|에|엔|은)?\s*([^\s,.]{1,20})\s없/;

const usualNames = {
  exam: ['exam', 'test', 'quiz', 'midterm', 'final', '시험', '고사', '퀴즈'],
  assignment: ['assignment', 'homework', 'report', 'essay', '과제', '숙제', '보고서'],
  class: ['class', 'lecture', '수업', '강의'],
  other: [],
};

/** Whether the words around a date say that the event isn't on that day. */
export function isDeniedOn({ before, after }: Surroundings, { title, kind }: Candidate): boolean {
  if (otherDay.test(before) || otherDayAfter.test(after)) return true;
  const missing = (noneOn.exec(before)?.[1] ?? noneAfter.exec(after)?.[1])?.toLowerCase();
  if (!missing) return false;
  const names = [...usualNames[kind], ...(title.toLowerCase().match(/\p{L}{2,}/gu) ?? [])];
  return names.some((name) => missing.includes(name));
}
