// The times of day that a quote names.

const period = String.raw`[ap]\.?m\.?(?![a-z])`;

/** "2:00", "2:00 pm" or "오후 2:00", as four groups: the Korean period, hour, minute, the English period. */
const clock = String.raw`(?:(오전|오후)\s*)?(?<!\d)(\d\d?):(\d\d)(?!\d)(?:\s*(${period}))?`;

const clockPattern = new RegExp(clock, 'gi');
const rangePattern = new RegExp(String.raw`(?<!\d:)${clock}\s*(?:[-–—~]|to)\s*${clock}`, 'gi');
const hourPattern = new RegExp(String.raw`(?<![\d:])(\d\d?)\s*(${period})`, 'gi');
const koreanPattern = /(?:(오전|오후)\s*)?(\d\d?)\s*시(?:\s*(\d\d?)\s*분)?/g;

interface Clock {
  hour: number;
  minute: number;
  period?: string;
}

interface ClockRange {
  text: string;
  index: number;
  /** HH:MM, or empty where no such time exists. */
  start: string;
  end: string;
  /** Only one end names its half of the day, and the other has borrowed it. */
  sharesPeriod: boolean;
}

/** HH:MM, or empty where no such time exists. */
function clockTime(hour: number, minute: number, period?: string): string {
  if (minute > 59 || hour > (period ? 12 : 23) || (period && hour < 1)) return '';
  const hours = period ? (hour % 12) + (/p\.?m|오후/i.test(period) ? 12 : 0) : hour;
  return [hours, minute].map((part) => String(part).padStart(2, '0')).join(':');
}

const isKorean = (period?: string) => period === '오전' || period === '오후';

const clockOf = ([korean, hour, minute, english]: (string | undefined)[]): Clock => ({
  hour: Number(hour),
  minute: Number(minute),
  period: english ?? korean,
});

/** "오후 14:00" is common, and means 14:00. */
function timeOf({ hour, minute, period }: Clock, borrowed?: string): string {
  const half = period ?? borrowed;
  return clockTime(hour, minute, isKorean(half) && (hour < 1 || hour > 12) ? undefined : half);
}

export function calendarRanges(quote: string): ClockRange[] {
  return Array.from(quote.matchAll(rangePattern), (match) => {
    const [from, to] = [clockOf(match.slice(1, 5)), clockOf(match.slice(5))];
    // "오전 11:00~12:15" ends after noon.
    const reachesNoon = from.period === '오전' && from.hour < 12 && to.hour === 12;
    return {
      text: match[0],
      index: match.index,
      start: timeOf(from, to.period),
      end: timeOf(to, reachesNoon ? undefined : from.period),
      sharesPeriod: !from.period !== !to.period,
    };
  });
}

export function timeInEvidence(time: string, quote: string): boolean {
  const times: string[] = [];
  let rest = quote;
  for (const { text, start, end, sharesPeriod } of calendarRanges(quote)) {
    // "11:00 - 1:00 pm" doesn't begin at 23:00, and proves no other time either.
    if (start && end && (start < end || !sharesPeriod)) times.push(start, end);
    rest = rest.replace(text, ' ');
  }
  for (const match of rest.matchAll(clockPattern)) times.push(timeOf(clockOf(match.slice(1))));
  for (const [, hour, half] of rest.matchAll(hourPattern)) times.push(clockTime(Number(hour), 0, half));
  for (const [, half, hour, minute = 0] of rest.matchAll(koreanPattern)) {
    times.push(clockTime(Number(hour), Number(minute), half));
  }
  return time !== '' && times.includes(time);
}
