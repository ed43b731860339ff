import type { Meeting } from '#core/schemas/meetings';
import type { LocalDatabase } from './local-database.ts';

export const meetingsOf = (database: LocalDatabase, courseId: string): Meeting[] =>
  database.rows('course_meetings', 'WHERE course_id = ?', [courseId]).map((meeting) => ({
    dayOfWeek: meeting.day_of_week,
    startsAt: meeting.starts_at.slice(0, 5),
    endsAt: meeting.ends_at.slice(0, 5),
    room: meeting.room,
    periodLabel: meeting.period_label,
  }));

export function addMeetings(database: LocalDatabase, courseId: string, meetings: Meeting[]): void {
  for (const { dayOfWeek, startsAt, endsAt, room, periodLabel } of meetings) {
    database.mutate('course_meetings', {
      course_id: courseId,
      day_of_week: dayOfWeek,
      starts_at: startsAt,
      ends_at: endsAt,
      room,
      period_label: periodLabel,
    });
  }
}
