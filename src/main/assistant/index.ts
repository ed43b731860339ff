export { Assistant } from './assistant.ts';
export { startIndexWarmUp, TextIndex } from './sources/index.ts';
export { Tutor } from './tutor/index.ts';
