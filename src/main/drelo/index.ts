export {
  type CourseNews,
  calendarExtractor,
  deadlineKey,
  namesAnyOf,
  quoted,
  standingEvents,
  validDate,
} from './dates/index.ts';
export { isFromSite } from './materials/index.ts';
export { scheduleSync, throttle } from './schedule.ts';
export { semestersOf } from './semesters.ts';
export { CourseSiteView } from './site-view.ts';
export { DreloStore } from './store.ts';
export { DreloSync } from './sync.ts';
export { DreloToken } from './token.ts';
