export { syncCourseTimetable } from './course-timetable.ts';
