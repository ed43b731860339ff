export { sourceStamp } from './source-stamp.ts';
export { keepThumbnail, keptThumbnail } from './thumbnails.ts';
export { WorkingPdf } from './working-pdf.ts';
