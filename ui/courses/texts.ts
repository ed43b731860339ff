// What more than one view of the courses says.
import { text } from '#messages/text';

export const needsReview = text('Needs review', '확인 필요');
export const overdue = text('Overdue', '기한 지남');
export const noAnnouncements = text('No announcements yet.', '아직 공지가 없어요.');
