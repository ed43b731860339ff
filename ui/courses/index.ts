export { CoursesPage } from './CoursesPage.tsx';
export { TimetablePage } from './TimetablePage.tsx';
