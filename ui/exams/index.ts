// An exam's own screen is entered through run/index.ts: the library must not wait for the typesetter of formulas.
export { CreateMockExamDialog, type ExamSources } from './create/CreateMockExamDialog.tsx';
export { MyExamsView } from './list/MyExamsView.tsx';
