import type { DocumentAnnotations, PageAnnotations } from '#core/schemas/annotations';
import { storePageImage } from '../../data/page-images.ts';
import type { PdfDocument } from '../engine/index.ts';
import { marksOn } from '../marks/index.ts';
import { renderAnnotatedPageJpeg } from './annotated-page.ts';
import { PageImageUploadCache } from './upload-cache.ts';

type Progress = (done: number, total: number) => void;

interface Lecture {
  doc: PdfDocument;
  annotations: DocumentAnnotations;
  userId: string;
  documentId: string;
}

const cache = new PageImageUploadCache();

const uploadPageImage = (doc: PdfDocument, page: number, marks: PageAnnotations, path: string) =>
  cache.upload(doc, path, JSON.stringify(marks), async () =>
    storePageImage(path, await renderAnnotatedPageJpeg(doc, page, marks)),
  );

/** Returns the paths of the pictures, in the order of `pages`. */
async function uploadPageImages(lecture: Lecture, name: string, pages: number[], onProgress?: Progress) {
  const { doc, annotations, userId, documentId } = lecture;
  const paths: string[] = [];
  for (const page of pages) {
    const path = `${userId}/${documentId}/${name}-${page}.jpg`;
    await uploadPageImage(doc, page, marksOn(annotations, page), path);
    paths.push(path);
    onProgress?.(paths.length, pages.length);
  }
  return paths;
}

const pagesOf = (doc: PdfDocument) => Array.from({ length: doc.pageCount }, (_, index) => index + 1);

export const uploadDocumentPages = (lecture: Lecture, onProgress?: Progress) =>
  uploadPageImages(lecture, 'page', pagesOf(lecture.doc), onProgress);

export function uploadChosenPages(lecture: Lecture, chosen: number[], onProgress?: Progress) {
  const pages = pagesOf(lecture.doc).filter((page) => chosen.includes(page));
  return uploadPageImages(lecture, 'page', pages, onProgress);
}

/** `doc` is the paper; `documentId` names the lecture that it belongs to. */
export const uploadPastPaperPages = (
  paper: Omit<Lecture, 'annotations'> & { paperId: string },
  onProgress?: Progress,
) =>
  uploadPageImages(
    { ...paper, annotations: new Map() },
    `paper-${paper.paperId}`,
    pagesOf(paper.doc),
    onProgress,
  );
