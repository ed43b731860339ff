export { DocumentThumbnail } from './DocumentThumbnail.tsx';
