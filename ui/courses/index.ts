export { CoursesPage } from './CoursesPage.tsx';
export { CourseViewTabs } from './CourseViewTabs.tsx';
export { endsWithCourse } from './texts.ts';
