export { normalize, quoted, validDate } from './dates/quotes.ts';
export { scheduleSync, throttle } from './schedule.ts';
export { CourseSiteView } from './site-view.ts';
export { DreloStore } from './store.ts';
export { DreloSync } from './sync.ts';
export { DreloToken } from './token.ts';
