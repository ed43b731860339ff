// What more than one view of the courses says.
import type { DreloCourse } from '#contracts/drelo';
import { text } from '#messages/text';

export const assignment = text('Assignment', '과제');
export const needsReview = text('Needs review', '확인 필요');
export const overdue = text('Overdue', '기한 지남');
export const noAnnouncements = text('No announcements yet.', '아직 공지가 없어요.');

const removesCourse = text(
  'It leaves your timetable and your library. Its files stay.',
  '시간표와 라이브러리에서 수업이 사라져요. 파일은 남아요.',
);
const removesSyncedCourse = text(
  'Its deadlines, reminders and sync end with it. Its files stay in your library.',
  '이 수업의 마감, 알림, 동기화도 함께 끝나요. 파일은 라이브러리에 남아요.',
);

/** What ends with a course that the student removes, in the timetable or in the library. */
export const endsWithCourse = (siteCourses: readonly DreloCourse[], courseId: string) =>
  siteCourses.some(({ id, selected }) => id === courseId && selected)
    ? removesSyncedCourse()
    : removesCourse();
