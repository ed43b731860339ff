export { createMockExam, MockExamScreen, MyExamsPage } from './MyExamsPage.tsx';
