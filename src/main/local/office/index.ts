export { OfficeConverter } from './converter.ts';
export { importOfficeDocument } from './import.ts';
