export { CoursesPage } from './CoursesPage.tsx';
export { CourseViewTabs } from './CourseViewTabs.tsx';
export { TimetablePage } from './timetable/TimetablePage.tsx';
