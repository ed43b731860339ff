// The PDF made from a PowerPoint deck holds only pictures. The words of a synced one stand on its LMS record.
import type { DreloSource } from '#contracts/drelo';
import { pageRanges, pagesIn } from '#shared/page-ranges';
import { extractedPageTexts, markedPages } from './source.ts';

const slideHeading = /^\[ppt\/slides\/.+\]$/m;

/**
 * The slides that a document shows, as an indexed text. Undefined unless they are known to be its pages: the record
 * keeps only the newest version's text, and another app may have added a page since.
 */
export function slideText(records: DreloSource[], documentId: string, pageCount: number): string | undefined {
  const documentsOf = ({ versions }: DreloSource) => versions.at(-1)?.documentIds ?? [];
  const deck = records.find((one) => /\.pptx$/i.test(one.title) && documentsOf(one).includes(documentId));
  if (!deck) return undefined;
  // A hidden slide has no page, and so drops out here.
  const slides = deck.text.split(slideHeading).flatMap((slide) => extractedPageTexts(slide));
  const range = pageRanges(slides.length)[documentsOf(deck).indexOf(documentId)];
  const shown = range ? pagesIn(range) : [];
  if (shown.length !== pageCount) return undefined;
  const textOf = (page: number) => slides.find((slide) => slide.page === page)?.text ?? '';
  return markedPages(shown.map((page, index) => ({ page: index + 1, text: textOf(page) })));
}
