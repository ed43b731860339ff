export { type ConversionRequest, CourseFiles, type DownloadRequest } from './course-files.ts';
export type { MaterialParts } from './parts.ts';
