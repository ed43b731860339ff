export { expectDocument, warmUpHandwriting } from '../pdf/pane/index.ts';
export { StudyWorkspace } from './StudyWorkspace.tsx';
