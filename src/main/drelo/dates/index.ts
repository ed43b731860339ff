export { CourseDates, type CourseNews } from './course-dates.ts';
export { repairStoredEvents } from './course-events.ts';
export { deadlineKey, standingEvents } from './deadlines.ts';
export { calendarExtractor, type ExtractCalendar } from './extract.ts';
export { namesAnyOf } from './naming.ts';
export { quoted, validDate } from './quotes.ts';
