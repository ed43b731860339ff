// The times of day that a quote names.
import { matchesOf } from './matches.ts';

const period = String.raw`[ap]\.?m\.?(?![a-z])`;

/** "2:00", "2:00 pm" or "오후 2:00", as four groups: the Korean period, hour, minute, the English period. */
const clock = String.raw`(?:(오전|오후)\s*)?(?<!\d)(\d\d?):(\d\d)(?!\d)(?:\s*(${period}))?`;

const clockPattern = new RegExp(clock, 'gi');
const rangePattern = new RegExp(String.raw`(?<!\d:)${clock}\s*(?:[-–—~]|to)\s*${clock}`, 'gi');
const hourPattern = new RegExp(String.raw`(?<![\d:])(\d\d?)\s*(${period})`, 'gi');
/** "2-4pm" and "1-2:30 pm": the start is in the end's half of the day. */
const hourRangePattern = new RegExp(
  String.raw`(?<![\d:/.])(\d\d?)(?::(\d\d))?\s*(?:[-–—~]|to)\s*(\d\d?)(?::(\d\d))?\s*(${period})`,
  'gi',
);
const koreanPattern = /(?:(오전|오후)\s*)?(\d\d?)\s*시(?!간)(?:\s*(\d\d?)\s*분)?/g;

/** "4/21 PM 7:00", but not "6 pm 7:00", where it belongs to the hour before it. */
const leading = (half: string) =>
  new RegExp(
    String.raw`\b(?<!(?:(?<![\d/.])(?:1[0-2]|0?[1-9])|:\d\d)\s*)${half}\.?m\.?\s*(?=\d\d?\s*[:시])`,
    'gi',
  );

const hoursOfDay: [RegExp, string][] = [
  // "금요일 자정까지", "by midnight on Friday": the end of that day.
  [
    /(?:밤|자정)\s*\(?12\s*(?::00|시)(?:\s*\d\d?\s*분)?|자정|(?:(?<!\d)12(?::00)?\s*(?:at\s+)?)?\bmidnight\b(?:\s*\(?12(?::00)?)?/gi,
    ' 11:59 pm ',
  ],
  [/(?:새벽|아침)\s*(?=\d)/g, '오전 '],
  [/(?<=\d)\s*(?:o.clock\s*)?in the morning\b/gi, ' am'],
  [/(?<=\d)\s*(?:o.clock\s*)?(?:in the (?:afternoon|evening)|at night)\b/gi, ' pm'],
  [/정오|\b(?:12(?::00)?\s*)?noon\b/gi, '12:00'],
  [/\b(?:night|evening|afternoon),?\s+(?:at\s+)?(?=(?:0?[1-9]|1[01]):)/gi, '오후 '],
  [/(?:저녁|밤)\s*(?=(?:0?[5-9]|1[01])\s*[:시])|낮\s*(?=[1-5]\s*[:시])/g, '오후 '],
  [/(\d\s*시)\s*반(?!드시)/g, '$1 30분'],
];
const hoursWithPeriod: [RegExp, string][] = [
  [leading('a'), '오전 '],
  [leading('p'), '오후 '],
  [/(?<![\d.])(\d\d?)\.(\d\d)(?=\s*[ap]\.?m\b)/gi, '$1:$2'],
];
/** "From 10 to 4", "between 1 and 5", "1–2:15", "at 3". */
const hoursAlone: [RegExp, string][] = [
  [
    /\b(?:from|between)\s+(\d\d?)(?::00)?\s*(?:to|and|until|till|[-–—~])\s*(\d\d?)(?!\d|[:./]\d|\s*(?:st|nd|rd|th)\b)/gi,
    '$1:00-$2:00',
  ],
  [/(?<![\d:./]|[a-z]\s)(\d\d?)\s?[-–—~]\s?(?=\d\d?:\d\d)/gi, '$1:00-'],
  [/\b(at|by|until|till|before)\s+(\d\d?)(?!\d|[:./]\d|%|[-–—~]\d|(?:st|nd|rd|th)\b)/gi, '$1 $2:00'],
];

/** Other usual ways to write a time, each with what the patterns above can read. Most quotes have none of them. */
const wordings: [RegExp, [RegExp, string][]][] = [
  [/[밤낮반]|자정|정오|새벽|아침|저녁|noon|night|morning|evening/i, hoursOfDay],
  [/[ap]\.?m/i, hoursWithPeriod],
  [/(?:from|between|at|by|until|till|before)\s+\d|(?<!:\d?)\d\s?[-–—~]\s?\d\d?:/i, hoursAlone],
];

export const timesInDigits = (quote: string) =>
  wordings.reduce((text, [hint, ways]) => {
    if (!hint.test(text)) return text;
    return ways.reduce((left, [way, digits]) => left.replace(way, digits), text);
  }, quote);

interface Clock {
  hour: number;
  minute: number;
  period?: string;
  /** "2:00" and "3시" are in the afternoon, where nothing says otherwise. "02:00" isn't. */
  usual?: string;
}

export interface ClockRange {
  text: string;
  index: number;
  /** HH:MM, or empty where no such time exists. */
  start: string;
  end: string;
  /** Only one end names its half of the day, and the other has borrowed it. */
  sharesPeriod: boolean;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** HH:MM, or empty where no such time exists. */
function clockTime(hour: number, minute: number, period?: string): string {
  if (minute > 59 || hour > (period ? 12 : 23) || (period && hour < 1)) return '';
  const hours = period ? (hour % 12) + (/p\.?m|오후/i.test(period) ? 12 : 0) : hour;
  return `${twoDigits(hours)}:${twoDigits(minute)}`;
}

const usualHalf = (hour = '') => (/^[1-6]$/.test(hour) ? 'pm' : undefined);

const isKorean = (period?: string) => period === '오전' || period === '오후';

/** The clock whose four groups begin at `first`. */
const clockOf = (match: RegExpExecArray, first: number): Clock => ({
  hour: Number(match[first + 1]),
  minute: Number(match[first + 2]),
  period: match[first + 3] ?? match[first],
  usual: usualHalf(match[first + 1]),
});

/** "오후 14:00" is common, and means 14:00. */
function timeOf({ hour, minute, period, usual }: Clock, borrowed?: string): string {
  const half = period ?? borrowed ?? usual;
  return clockTime(hour, minute, isKorean(half) && (hour < 1 || hour > 12) ? undefined : half);
}

export function calendarRanges(quote: string): ClockRange[] {
  return matchesOf(rangePattern, quote).map((match) => {
    const from = clockOf(match, 1);
    const to = clockOf(match, 5);
    // "오전 11:00~12:15" and "11:00 am - 12:15" end after noon.
    const reachesNoon = /^(?:오전|a)/i.test(from.period ?? '') && from.hour < 12 && to.hour === 12;
    const start = timeOf(from, to.period);
    const end = timeOf(to, reachesNoon ? undefined : from.period);
    // "6:00-7:30" ends in the evening too.
    const isEvening = !from.period && !to.period && end < start && to.hour < 12;
    return {
      text: match[0],
      index: match.index,
      start,
      end: isEvening ? timeOf(to, 'pm') : end,
      sharesPeriod: !from.period !== !to.period,
    };
  });
}

export const namesAnyTime = (quote: string) =>
  [clockPattern, hourPattern, koreanPattern].some((pattern) => matchesOf(pattern, quote).length > 0);

export function timeInEvidence(time: string, quote: string, ranges = calendarRanges(quote)): boolean {
  if (time === '') return false;
  // "11:00 - 1:00 pm" doesn't begin at 23:00, and proves no other time either.
  const isSound = ({ start, end, sharesPeriod }: ClockRange) =>
    start && end && (start < end || !sharesPeriod);
  if (ranges.some((range) => isSound(range) && (range.start === time || range.end === time))) return true;
  const rest = ranges.reduce((left, { text }) => left.replace(text, ' '), quote);
  return (
    matchesOf(clockPattern, rest).some((match) => timeOf(clockOf(match, 1)) === time) ||
    matchesOf(hourPattern, rest).some(([, hour, half]) => clockTime(Number(hour), 0, half) === time) ||
    matchesOf(hourRangePattern, rest).some(([, hour, minute = 0, endHour, endMinute = 0, half]) => {
      const start = clockTime(Number(hour), Number(minute), half);
      return start === time && start < clockTime(Number(endHour), Number(endMinute), half);
    }) ||
    matchesOf(koreanPattern, rest).some(
      ([, period, hour, minute = 0]) =>
        timeOf({ hour: Number(hour), minute: Number(minute), period, usual: usualHalf(hour) }) === time,
    )
  );
}
