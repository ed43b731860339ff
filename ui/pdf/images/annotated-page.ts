import type { PageAnnotations } from '#core/schemas/annotations';
import { loadPageBitmap, type PdfDocument } from '../engine/index.ts';
import { drawMarks } from '../marks/index.ts';
import { createPaper } from './canvas.ts';

/** Enough for a model to read small print and handwriting. */
const JPEG_EDGE = 1600;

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

export async function renderAnnotatedPageJpeg(doc: PdfDocument, page: number, marks: PageAnnotations) {
  const { width, height } = doc.viewport(page);
  const picture = await renderAnnotatedPage(doc, page, marks, JPEG_EDGE / Math.max(width, height));
  const jpeg = await picture.convertToBlob({ type: 'image/jpeg', quality: 0.85 });
  return new Uint8Array(await jpeg.arrayBuffer());
}
