// A document holds at most 100 pages: a longer PDF becomes several, each named after its range.

export const PAGES_PER_UPLOAD_PART = 100;

/** A stored count never passes the limit, though another program may have added pages beyond it. */
export const mayHavePage = (pageCount: number, page: number) =>
  page <= pageCount || pageCount === PAGES_PER_UPLOAD_PART;

/** Counted from 1, both ends included. */
export interface PageRange {
  firstPage: number;
  lastPage: number;
}

export const pageRanges = (pageCount: number, pagesPerPart = PAGES_PER_UPLOAD_PART): PageRange[] =>
  Array.from({ length: Math.ceil(pageCount / pagesPerPart) }, (_, part) => ({
    firstPage: part * pagesPerPart + 1,
    lastPage: Math.min((part + 1) * pagesPerPart, pageCount),
  }));

export const pagesIn = ({ firstPage, lastPage }: PageRange): number[] =>
  Array.from({ length: lastPage - firstPage + 1 }, (_, index) => firstPage + index);

export const rangeSuffix = ({ firstPage, lastPage }: PageRange) => ` · ${firstPage}–${lastPage}`;
