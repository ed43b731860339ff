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

/** Such a range in a title, which a replaced file's revision may follow. */
export const rangeInTitle = / · (\d+)–(\d+)(?=$| · revision \d+$)/;

const unitBefore = String.raw`(?:pages?|slides?|pp?\.|슬라이드|페이지)\s*`;
/** "2p" is an orbital. */
const unitBehind = String.raw`\s*(?:쪽|페이지|번?\s*슬라이드|(?<=\d\d)p(?![a-z]))`;
const upTo = String.raw`[-–~∼〜]|to\b|through\b|until\b|부터`;
const andAlso = String.raw`[,&]|and\b|와|과|하고|및|그리고`;
/** "3쪽 분량으로" says how long the answer shall be. */
const noLength = String.raw`(?!\s*(?:분량|이내|이하|정도|내외|짜리|(?:으로|로)\s*(?:요약|정리|줄|써|작성)))`;
/** "마지막 3쪽" are three pages. */
const noCount = String.raw`(?<!\d|(?:마지막|처음|첫)\s*)`;
const next = String.raw`(?:${unitBehind})?\s*(?:(?:${upTo}|${andAlso}|에서)\s*)+(?:${unitBefore})?\d+`;
const mention = new RegExp(
  String.raw`(?<![a-z])${unitBefore}\d+(?:${next})*|${noCount}\d+(?:${next})*${unitBehind}${noLength}`,
  'gi',
);
const range = new RegExp(
  String.raw`(\d+)(?:(?:${unitBehind})?\s*(?:${upTo}|에서)\s*(?:${unitBefore})?(\d+))?`,
  'gi',
);

/** How many pages a range of a question may have. */
export const MAX_RANGE = 31;

/** The pages that a text names, as in "pages 3-5 and 9" or "12쪽부터 14쪽까지". They may not exist. */
export const mentionedPages = (text: string): PageRange[] =>
  [...text.matchAll(mention)].flatMap(([pages]) =>
    Array.from(pages.matchAll(range), ([, first, last = first]) => ({
      firstPage: Number(first),
      lastPage: Number(last),
    })),
  );
