export { assignTimetableColors } from './course-colors.ts';
export { LocalDatabase } from './local-database.ts';
export { bad } from './run-query.ts';
