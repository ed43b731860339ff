import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations } from '#core/schemas/annotations';
import { compressPicture, loadPageBitmap, type PdfDocument, renderPageJpeg } from '../engine/index.ts';
import { drawMarks, sameMarks } from '../marks/index.ts';
import { createPaper } from './canvas.ts';

/** Enough for a model to read small print and handwriting. */
const JPEG_EDGE = 1600;
/** So that a lecture of 100 pages and 40 pages of past papers fit into one request to the model. */
const JPEG_LIMITS = { quality: 0.85, maxBytes: 240 * 1024 };

/** The page as the student sees it. A very large one comes out smaller than `scale` asks. */
export async function renderAnnotatedPage(
  doc: PdfDocument,
  page: number,
  marks: PageAnnotations,
  scale: number,
): Promise<OffscreenCanvas> {
  const size = doc.viewport(page);
  const { data, width, height } = await loadPageBitmap(doc, page, scale);
  const paper = createPaper({ width, height });
  paper.putImageData(new ImageData(data, width, height), 0, 0);
  paper.scale(width / size.width, height / size.height);
  await drawMarks(paper, marks, size);
  return paper.canvas;
}

/** The pixels of a page without marks never leave the engine's worker. */
async function jpegOf(doc: PdfDocument, page: number, marks: PageAnnotations, scale: number): Promise<Blob> {
  if (sameMarks(marks, EMPTY_PAGE_ANNOTATIONS)) return renderPageJpeg(doc, page, scale, JPEG_LIMITS);
  const picture = await renderAnnotatedPage(doc, page, marks, scale);
  return compressPicture(doc, picture.transferToImageBitmap(), JPEG_LIMITS);
}

export async function renderAnnotatedPageJpeg(doc: PdfDocument, page: number, marks: PageAnnotations) {
  const { width, height } = doc.viewport(page);
  const jpeg = await jpegOf(doc, page, marks, JPEG_EDGE / Math.max(width, height));
  return new Uint8Array(await jpeg.arrayBuffer());
}
