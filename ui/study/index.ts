export { warmDocument } from '../pdf/pane/index.ts';
export { StudyWorkspace } from './StudyWorkspace.tsx';
