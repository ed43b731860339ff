export { answerWithCoverage } from './answer.ts';
export { coverageOfBook } from './choice.ts';
export { resolveNamedMaterials, selectFilesByMeaning } from './files.ts';
