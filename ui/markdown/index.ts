export { selectedText } from './copy.ts';
export { ExamMarkdown } from './ExamMarkdown.tsx';
export { StudyMarkdown } from './StudyMarkdown.tsx';
export { untilShown } from './shown.ts';
export { findSpans } from './text/math-spans.ts';
export { loadFormulaFonts } from './typeset.ts';
