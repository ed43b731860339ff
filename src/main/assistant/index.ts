export { Assistant } from './assistant.ts';
export { CitationValidationError } from './citations/index.ts';
export { startIndexWarmUp, TextIndex } from './sources/index.ts';
export { Tutor } from './tutor/index.ts';
