// What more than one view of the courses says.
import { text } from '#messages/text';

export const today = text('Today', '오늘');
export const needsReview = text('Needs review', '확인 필요');
export const overdue = text('Overdue', '기한 지남');
export const noAnnouncements = text('No announcements yet.', '아직 공지가 없어요.');
export const saving = text('Saving…', '저장 중…');
