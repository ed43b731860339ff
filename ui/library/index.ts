export { DocumentThumbnail } from './DocumentThumbnail.tsx';
export { LibraryPage } from './LibraryPage.tsx';
