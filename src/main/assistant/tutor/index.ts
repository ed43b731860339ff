export { Tutor } from './tutor.ts';
