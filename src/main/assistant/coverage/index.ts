export { answerWithCoverage } from './answer.ts';
export { resolveNamedMaterials, selectFilesByMeaning } from './files.ts';
