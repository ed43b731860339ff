export { MockExamScreen } from './MockExamScreen.tsx';
