// What the study tools read of the open document.
import type { DocumentAnnotations } from '#core/schemas/annotations';
import { pagesIn } from '#shared/page-ranges';
import { loadPlainText, type PdfDocument } from '../engine/index.ts';
import { isBlank, marksOn } from '../marks/index.ts';

const pagesUpTo = (pageCount: number) => pagesIn({ firstPage: 1, lastPage: pageCount });

export function readPageTexts(open: PdfDocument, pages = pagesUpTo(open.pageCount)) {
  // The student may leave the lecture meanwhile, which destroys its document.
  const doc = open.copy();
  const texts = pages.map(async (page) => ({ page, text: await loadPlainText(doc, page) }));
  return Promise.all(texts).finally(() => doc.destroy());
}

/** The text boxes that hold something, in page order. */
export const collectTypedNotes = (annotations: DocumentAnnotations) =>
  [...annotations]
    .sort(([one], [other]) => one - other)
    .flatMap(([slide, { texts }]) =>
      texts.filter((box) => !isBlank(box)).map(({ text }) => ({ slide, text })),
    );

export const annotatedPageNumbers = (annotations: DocumentAnnotations, pageCount: number) =>
  pagesUpTo(pageCount).filter((page) => {
    const { strokes, texts, highlights } = marksOn(annotations, page);
    return strokes.length + texts.length + highlights.length > 0;
  });
