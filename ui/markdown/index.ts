export { selectedText } from './copy.ts';
export { ExamMarkdown } from './ExamMarkdown.tsx';
export { untilShown } from './Gradually.tsx';
export { StudyMarkdown } from './StudyMarkdown.tsx';
export { findSpans } from './text/math-spans.ts';
export { loadFormulaFonts } from './typeset.ts';
