export { expectDocument } from '../pdf/pane/index.ts';
export { rehearseReading } from './rehearsal.tsx';
export { StudyWorkspace } from './StudyWorkspace.tsx';
