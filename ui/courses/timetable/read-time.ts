const half = String.raw`(오전|오후|[ap]\.?m\.?)?`;
const timeOfDay = new RegExp(
  String.raw`^${half}\s*(\d\d?)(?:\s*\D?\s*(반|\d\d)\s*분?|\s*시)?\s*${half}$`,
  'i',
);

/** Whether a time without its half of the day is after noon, in a class that has begun at `start`. */
function isAfternoon(hours: string, minute: string, start: string): boolean {
  if (start >= '12:00') return /^(?:[1-9]|1[01])$/.test(hours);
  // No class is at "2:30" in the night, unless it has begun there.
  return /^[1-6]$/.test(hours) && `0${hours}:${minute}` <= start;
}

/**
 * A class's time as students write it, such as 930, 14:30, 2.30pm or 오후 2시 반. Returns HH:MM. Its end is read by its
 * start.
 */
export function readTime(words: string, start = '09:00'): string | undefined {
  const [, before, hours = '', minutes = '00', after] = timeOfDay.exec(words.trim()) ?? [];
  const minute = minutes === '반' ? '30' : minutes;
  const named = before ?? after ?? (isAfternoon(hours, minute, start) ? 'pm' : undefined);
  let hour = Number(hours);
  // "오후 14:30" is common, and means 14:30.
  if (named && hour <= 12) hour = (hour % 12) + (/^(?:오후|p)/i.test(named) ? 12 : 0);
  return hours && hour < 24 && Number(minute) < 60 ? `${String(hour).padStart(2, '0')}:${minute}` : undefined;
}
