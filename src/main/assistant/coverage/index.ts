export { answerWithCoverage } from './answer.ts';
export { selectFilesByMeaning } from './files.ts';
