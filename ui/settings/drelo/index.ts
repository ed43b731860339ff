export { DreloConnectForm } from './DreloConnectForm.tsx';
export { DreloConnectionSettings } from './DreloConnectionSettings.tsx';
export { MacNotificationSettings } from './MacNotificationSettings.tsx';
export { TermCourseChoices } from './TermCourseChoices.tsx';
export { offeredCourses, selectedRemoteIds } from './term-groups.ts';
