export { assignTimetableColors } from './course-colors.ts';
export { addMeetings, meetingsOf } from './course-meetings.ts';
export { LocalDatabase } from './local-database.ts';
export { checkAnnotatedPage } from './row-rules.ts';
export { bad } from './run-query.ts';
