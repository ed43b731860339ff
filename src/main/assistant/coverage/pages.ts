// Which pages of the chosen files a question is about. A long PDF is saved in parts, and its pages are counted through them.
import type { AssistantMaterialCoverage } from '#contracts/assistant';
import {
  MAX_RANGE,
  mentionedPages,
  PAGES_PER_UPLOAD_PART,
  type PageRange,
  pagesIn,
} from '#shared/page-ranges';
import type { AssistantSource } from '../sources/index.ts';
import { groupParts, overlap, partPages, wholeTitle } from './names.ts';

type Named = Extract<AssistantMaterialCoverage, { kind: 'named' }>;

/** Too many pages to attach: the files that hold them are read like any other. */
const isLong = ({ firstPage, lastPage }: PageRange) => lastPage - firstPage >= MAX_RANGE;

const onePage = (page: number): PageRange => ({ firstPage: page, lastPage: page });

/** The pages that a question names, or else the one of its plan, which names no more than one. */
export function wantedRanges(question: string, { titles, physicalPage }: Named): PageRange[] {
  const named = mentionedPages(question).filter(({ firstPage, lastPage }) => firstPage <= lastPage);
  // Of several files, the question alone doesn't tell whose pages these are.
  if (!physicalPage) return new Set(titles.map(wholeTitle)).size === 1 ? named : [];
  const planned = onePage(physicalPage);
  return named.some((range) => overlap(range, planned)) ? named : [planned];
}

/**
 * Beyond a book's first part, pages are counted through all of it, also where the plan names one part. Of a long range, only
 * the parts that hold it have to be read.
 */
export function filesWithPages(
  files: AssistantSource[],
  ranges: PageRange[],
  catalogue: AssistantSource[],
): AssistantSource[] {
  const isBeyondPart = ranges.some(({ lastPage }) => lastPage > PAGES_PER_UPLOAD_PART);
  const books = isBeyondPart ? groupParts(catalogue) : [];
  return groupParts(files).flatMap((chosen) => {
    const parts = books.find((book) => chosen.some((part) => book.includes(part))) ?? chosen;
    const holding = parts.filter((part) => ranges.some((range) => overlap(range, partPages(part))));
    return ranges.some(isLong) && holding.length ? holding : parts;
  });
}

export interface PlacedPages {
  /** By the id of the file that holds them, as they are counted there. Undefined where all of the files is meant. */
  pages?: Record<string, number[]>;
  /** The first page that no part of a book holds. */
  missing: { title: string; page: number }[];
  isRange?: boolean;
}

export function placePages(files: AssistantSource[], ranges: PageRange[]): PlacedPages {
  const wanted = ranges.filter((range) => !isLong(range)).flatMap(pagesIn);
  if (!wanted.length) return { missing: [] };
  const pages: Record<string, number[]> = {};
  const missing: PlacedPages['missing'] = [];
  for (const parts of groupParts(files)) {
    const found = new Set<number>();
    for (const part of parts) {
      const held = wanted.filter((page) => overlap(partPages(part), onePage(page)));
      for (const page of held) found.add(page);
      if (held.length) pages[part.id] = held.map((page) => page - partPages(part).firstPage + 1);
      // "Page 5" of a later part alone is its own.
      else if (parts.length === 1) pages[part.id] = wanted;
    }
    const lost = wanted.find((page) => !found.has(page));
    const isLost = lost && (found.size || parts.length > 1);
    if (isLost) missing.push({ title: wholeTitle(parts[0]?.title ?? ''), page: lost });
  }
  return { pages, missing, isRange: wanted.length > 1 };
}
