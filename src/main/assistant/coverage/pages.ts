// Which pages of the chosen files a question is about. A long PDF is saved in parts, and its pages are counted through them.
import type { AssistantMaterialCoverage } from '#contracts/assistant';
import {
  MAX_RANGE,
  mentionedPages,
  PAGES_PER_UPLOAD_PART,
  type PageRange,
  pagesIn,
} from '#shared/page-ranges';
import { foldLetters, phrasePattern } from '#shared/search';
import { type AssistantSource, matchAssistantFiles } from '../sources/index.ts';
import { groupParts, isPart, overlap, partPages, partsThat, plainName, wholeTitle } from './names.ts';

type Named = Extract<AssistantMaterialCoverage, { kind: 'named' }>;

/** The pages that a question names, or else the one of its plan, which names no more than one. */
function wantedRanges(question: string, { titles, physicalPage, printedPage }: Named): PageRange[] {
  const named = mentionedPages(question).filter(({ firstPage, lastPage }) => firstPage <= lastPage);
  // Of several files, the question alone doesn't tell whose pages these are.
  if (!physicalPage) return printedPage || new Set(titles.map(wholeTitle)).size > 1 ? [] : named;
  const planned = { firstPage: physicalPage, lastPage: physicalPage };
  return named.some((range) => overlap(range, planned)) ? named : [planned];
}

export interface FoundPages {
  /** By the id of the file that holds them, as they are counted there. Undefined where all of the files is meant. */
  pages?: Record<string, number[]>;
  /** The first page that no part of a book holds. */
  missing?: { title: string; page: number }[];
  isRange?: boolean;
}

/** Also returns the files to read: the pages may lie in other parts of a book than in those that were chosen. */
export function findPages(
  question: string,
  coverage: Named,
  { files, catalogue }: { files: AssistantSource[]; catalogue: AssistantSource[] },
): FoundPages & { files: AssistantSource[] } {
  const ranges = wantedRanges(question, coverage);
  // Before that, a later part's own pages may be meant.
  const isBeyondPart = ranges.some(({ lastPage }) => lastPage > PAGES_PER_UPLOAD_PART);
  const books = groupParts(isBeyondPart ? catalogue : files).filter((parts) =>
    parts.some((part) => files.includes(part)),
  );

  // Too many pages to attach: the parts that hold them are read like any other file.
  const isLong = ranges.some(({ firstPage, lastPage }) => lastPage - firstPage >= MAX_RANGE);
  if (isLong || !ranges.length) {
    const holdSome = (part: AssistantSource) => ranges.some((range) => overlap(range, partPages(part)));
    return { files: partsThat(holdSome, books.flat()) };
  }

  const wanted = ranges.flatMap(pagesIn);
  const pages: Record<string, number[]> = {};
  const missing: FoundPages['missing'] = [];
  for (const parts of books) {
    const found = parts.flatMap((part) => {
      const { firstPage, lastPage } = partPages(part);
      const held = wanted.filter((page) => firstPage <= page && page <= lastPage);
      if (held.length) pages[part.id] = held.map((page) => page - firstPage + 1);
      return held;
    });
    const lost = wanted.find((page) => !found.includes(page));
    const [first, second] = parts;
    // "Page 5" of a later part alone is its own.
    if (first && !second && !found.length) pages[first.id] = wanted;
    else if (first && lost) missing.push({ title: wholeTitle(first.title), page: lost });
  }
  return { files: books.flat(), pages, missing, isRange: wanted.length > 1 };
}

/** The long book that a text names. */
export function bookNamedIn(text: string, catalogue: AssistantSource[]): string | undefined {
  const words = foldLetters(text);
  const books = new Set(catalogue.filter(isPart).map(({ title }) => plainName(title)));
  const named = [...books].filter((book) => {
    // "OS" stands in "most" too, and "Lecture" in the names of other files.
    const asWord = new RegExp(`(?<![\\p{L}\\d])${phrasePattern(book)}(?![a-z\\d])`, 'iu');
    const isOnlyOne = matchAssistantFiles(book, catalogue).every(({ title }) => plainName(title) === book);
    return isOnlyOne && asWord.test(words);
  });
  return named.length === 1 ? named[0] : undefined;
}
