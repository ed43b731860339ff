import type { DocumentAnnotations, PageAnnotations } from '#core/schemas/annotations';
import { pagesIn } from '#shared/page-ranges';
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

/** Enough that each of the engine's workers has a page to draw while others are being stored. */
const PAGES_AT_ONCE = 8;

const cache = new PageImageUploadCache();

const uploadPageImage = (doc: PdfDocument, page: number, marks: PageAnnotations, path: string) =>
  cache.upload(doc.file.content, path, JSON.stringify(marks), async () =>
    storePageImage(path, await renderAnnotatedPageJpeg(doc, page, marks)),
  );

/** Returns the paths of the pictures, in the order of `pages`. */
async function uploadPageImages(lecture: Lecture, name: string, pages: number[], onProgress?: Progress) {
  const { annotations, userId, documentId } = lecture;
  const pathOf = (page: number) => `${userId}/${documentId}/${name}-${page}.jpg`;
  // The student may leave the lecture meanwhile, which destroys its document.
  const doc = lecture.doc.copy();
  const waiting = [...pages];
  let done = 0;
  async function uploadNext(): Promise<void> {
    for (let page = waiting.shift(); page; page = waiting.shift()) {
      await uploadPageImage(doc, page, marksOn(annotations, page), pathOf(page));
      done++;
      if (!doc.file.closed.aborted) onProgress?.(done, pages.length);
    }
  }
  try {
    await Promise.all(Array.from({ length: PAGES_AT_ONCE }, uploadNext));
    return pages.map(pathOf);
  } finally {
    waiting.length = 0;
    doc.destroy();
  }
}

const pagesOf = (doc: PdfDocument) => pagesIn({ firstPage: 1, lastPage: doc.pageCount });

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
