export { expectDocument, warmUpHandwriting } from '../pdf/pane/index.ts';
export { StudyWorkspace } from './StudyWorkspace.tsx';

export const warmUpNotes = async () => (await import('./notes/index.ts')).warmUpNotes();
