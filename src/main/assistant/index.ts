export { Assistant } from './assistant.ts';
export { CitationValidationError } from './citations/index.ts';
export { TextIndex } from './sources/index.ts';
export { Tutor } from './tutor/index.ts';
