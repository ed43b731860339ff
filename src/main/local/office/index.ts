export { OfficeConverter } from './converter.ts';
export { importOfficeDocument, importPresentation } from './import.ts';
