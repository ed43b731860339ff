export { MockExamScreen, MyExamsPage } from './MyExamsPage.tsx';
