// What the study tools read of the open document.
import type { DocumentAnnotations } from '#core/schemas/annotations';
import { pagesIn } from '#shared/page-ranges';
import { loadPlainText, type PdfDocument } from '../engine/index.ts';
import { isBlank, marksOn } from '../marks/index.ts';

const pagesUpTo = (pageCount: number) => pagesIn({ firstPage: 1, lastPage: pageCount });

/** A damaged page has no text, but the others keep theirs. */
export async function readPageTexts(open: PdfDocument, pages = pagesUpTo(open.pageCount)) {
  // The student may leave the lecture meanwhile, which destroys its document.
  const doc = open.copy();
  const failures: unknown[] = [];
  const texts = pages.map(async (page) => {
    const text = await loadPlainText(doc, page).catch((error) => void failures.push(error));
    return { page, text: text ?? '' };
  });
  const read = await Promise.all(texts).finally(() => doc.destroy());
  if (failures.length > 0 && failures.length === read.length) throw failures[0];
  return read;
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
