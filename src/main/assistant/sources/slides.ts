// The PDF made from a PowerPoint deck holds only pictures. Its words stand on the deck's LMS record, or beside the
// documents of a deck that the student has added.
import { existsSync, readFileSync } from 'node:fs';
import type { DreloSource } from '#contracts/drelo';
import { presentationExtension } from '#contracts/office';
import { type SlideText, slideTextPath, slideTextSchema } from '#contracts/slide-text';
import { pageRanges, pagesIn } from '#shared/page-ranges';
import type { DreloStore } from '../../drelo/index.ts';
import { storedJson } from '../../local/checked.ts';
import type { LocalFiles } from '../../local/files.ts';
import { extractedPageTexts, markedPages } from './source.ts';

const slideHeading = /^\[ppt\/slides\/.+\]$/m;

interface SlideTextParts {
  store: Pick<DreloStore, 'sources'>;
  files: LocalFiles;
}

/** The record keeps only the newest version's text. */
function syncedDeck(records: DreloSource[], documentId: string): SlideText | undefined {
  const documentsOf = ({ versions }: DreloSource) => versions.at(-1)?.documentIds ?? [];
  const deck = records.find(
    (one) => presentationExtension.test(one.title) && documentsOf(one).includes(documentId),
  );
  return deck && { text: deck.text, part: documentsOf(deck).indexOf(documentId) };
}

function addedDeck(files: LocalFiles, documentId: string): SlideText | undefined {
  const path = files.path('slides', slideTextPath(files.userId, documentId));
  return existsSync(path) ? storedJson(slideTextSchema, readFileSync(path, 'utf8')) : undefined;
}

/**
 * The slides that a document shows, as an indexed text. Undefined unless they are known to be its pages: another
 * app may have added one since.
 */
export function slideText(
  { store, files }: SlideTextParts,
  documentId: string,
  pageCount: number,
): string | undefined {
  const deck = syncedDeck(store.sources(), documentId) ?? addedDeck(files, documentId);
  if (!deck) return undefined;
  // A hidden slide has no page, and so drops out here.
  const slides = deck.text.split(slideHeading).flatMap((slide) => extractedPageTexts(slide));
  const range = pageRanges(slides.length)[deck.part];
  const shown = range ? pagesIn(range) : [];
  if (shown.length !== pageCount) return undefined;
  const textOf = (page: number) => slides.find((slide) => slide.page === page)?.text ?? '';
  return markedPages(shown.map((page, index) => ({ page: index + 1, text: textOf(page) })));
}
