export { StudyWorkspace } from './StudyWorkspace.tsx';
