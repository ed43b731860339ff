export { isPresentationFile, presentationToPdf } from './presentation/index.ts';
