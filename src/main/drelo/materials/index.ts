export { type ConversionRequest, CourseFiles, type DownloadRequest } from './course-files.ts';
export { isFromSite } from './import-material.ts';
export type { MaterialParts } from './parts.ts';
