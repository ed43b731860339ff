const half = String.raw`(오전|오후|[ap]\.?m\.?)?`;
const timeOfDay = new RegExp(
  String.raw`^${half}\s*(\d\d?)(?:\s*\D?\s*(반|\d\d)\s*분?|\s*시)?\s*${half}$`,
  'i',
);

/** A class's time as students write it, such as 930, 14:30, 2.30pm or 오후 2시 반. Returns HH:MM. */
export function readTime(words: string): string | undefined {
  const [, before, hours = '', minutes = '00', after] = timeOfDay.exec(words.trim()) ?? [];
  const minute = minutes === '반' ? '30' : minutes;
  // No class is at "2:30" in the night.
  const named = before ?? after ?? (/^[1-6]$/.test(hours) ? 'pm' : undefined);
  let hour = Number(hours);
  // "오후 14:30" is common, and means 14:30.
  if (named && hour <= 12) hour = (hour % 12) + (/^(?:오후|p)/i.test(named) ? 12 : 0);
  return hours && hour < 24 && Number(minute) < 60 ? `${String(hour).padStart(2, '0')}:${minute}` : undefined;
}
