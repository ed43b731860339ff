import type { TimetableCourse } from '#contracts/services';
import * as m from '#messages';
import { readableCourseColor } from '#shared/colors';
import { shortCourseTitle } from '#shared/course-title';
import { seoulWeekday } from '#shared/seoul';
import { useNow } from '../../data/clock.ts';
import { type Block, layOutWeek, meetingText, shortRoom } from './layout.ts';
import styles from './timetable.module.css';

function MeetingBlock({ course, meeting, top, height, left, hasConflict }: Block) {
  const label = [course.title, meetingText(meeting), meeting.room, hasConflict && m.timetable_time_conflict()]
    .filter(Boolean)
    .join(' · ');
  const room = shortRoom(meeting.room);
  return (
    <div
      role="img"
      aria-label={label}
      title={label}
      className={styles.block}
      data-conflict={hasConflict || undefined}
      style={{
        '--course': readableCourseColor(course.color),
        top: `${top}%`,
        height: `${height}%`,
        left: `${left}%`,
      }}
    >
      <b>{shortCourseTitle(course.title) || course.title}</b>
      {room && <small>{room}</small>}
    </div>
  );
}

export function TimetableGrid({ courses }: { courses: TimetableCourse[] }) {
  const { hours, days } = layOutWeek(courses);
  const today = seoulWeekday(useNow());
  return (
    <div className={styles.week} style={{ '--days': days.length, '--hours': hours.length - 1 }}>
      <div className={styles.hours} aria-hidden>
        {hours.map(({ hour, top }) => (
          <span key={hour} style={{ top: `${top}%` }}>
            {hour}
          </span>
        ))}
      </div>
      {days.map(({ label, blocks }, day) => (
        <div key={label} className={styles.day} style={{ gridColumn: day + 2 }}>
          <span aria-current={day === today ? 'date' : undefined}>{label}</span>
          <div>
            {blocks.map((block) => (
              <MeetingBlock key={`${block.course.id} ${block.top} ${block.left}`} {...block} />
            ))}
          </div>
        </div>
      ))}
    </div>
  );
}
