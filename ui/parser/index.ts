export { isPresentationFile } from './presentation/index.ts';
