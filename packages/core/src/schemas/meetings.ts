import * as z from 'zod/mini';

/** Monday is 0, Sunday 6. */
export const DayOfWeekSchema = z.int().check(z.gte(0), z.lte(6));

export const TimeStringSchema = z
  .string()
  .check(z.regex(/^(?:[01]\d|2[0-3]):[0-5]\d$/, 'expected 24h HH:MM time'));

export function toMinutes(time: string): number {
  const [hours, minutes] = time.split(':');
  return Number(hours) * 60 + Number(minutes);
}

/** One weekly class. It never crosses midnight. */
export const MeetingSchema = z
  .object({
    dayOfWeek: DayOfWeekSchema,
    startsAt: TimeStringSchema,
    endsAt: TimeStringSchema,
    room: z.nullish(z.string()),
    periodLabel: z.nullish(z.string()),
  })
  .check(
    z.refine(
      ({ startsAt, endsAt }) => toMinutes(endsAt) > toMinutes(startsAt),
      'endsAt must be after startsAt',
    ),
  );

export type Meeting = z.infer<typeof MeetingSchema>;

export const KOREAN_DAY_INDEX = { 월: 0, 화: 1, 수: 2, 목: 3, 금: 4, 토: 5, 일: 6 };

export function parseKoreanDay(letter: string): number | null {
  return Object.entries(KOREAN_DAY_INDEX).find(([day]) => day === letter)?.[1] ?? null;
}

/** "9:05" becomes "09:05"; what is no time of day, null. */
export function normaliseTime(clock: string): string | null {
  const time = clock.replace(/\b\d\b/g, '0$&');
  return TimeStringSchema.safeParse(time).success ? time : null;
}

const koreanMeeting = /([월화수목금토일])\s*(?:\(\s*)?(\d{1,2}:\d{2})\s*[~–-]\s*(\d{1,2}:\d{2})/g;

/** Reads class times written as "월(09:30~10:45) 수(9:30-10:45)", leaving out impossible ones. */
export function parseKoreanClockMeetings(text?: string | null): Meeting[] {
  return [...(text ?? '').matchAll(koreanMeeting)].flatMap(([, day = '', start = '', end = '']) => {
    const meeting = {
      dayOfWeek: parseKoreanDay(day),
      startsAt: normaliseTime(start),
      endsAt: normaliseTime(end),
    };
    return MeetingSchema.safeParse(meeting).data ?? [];
  });
}
