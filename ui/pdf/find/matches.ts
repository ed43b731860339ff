import { loadPlainText, type PdfDocument } from '../engine/index.ts';

/** A range of the page's text, in UTF-16 units; `end` is exclusive. */
export interface PdfFindMatch {
  page: number;
  start: number;
  end: number;
}

export interface FindResult {
  matches: PdfFindMatch[];
  somePagesFailed: boolean;
}

const mathLetter = /[\u{1d400}-\u{1d7ff}ℎ]/u;
const mathLetters = new RegExp(mathLetter, 'gu');
/** Fills the second unit of a letter that takes two, so that the places stay. */
const filler = '\u2060';

/** The query is taken as it stands, apart from its case and the ends of lines, where a Korean word may go on. */
export function findMatches(pageText: string, query: string, page: number): PdfFindMatch[] {
  if (!query.trim()) return [];
  let text = pageText;
  let pattern = query
    .replace(mathLetters, (letter) => letter.normalize('NFKC'))
    .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
    .replace(/\s+/g, '\\s+')
    .replace(/(?<=[가-힣])(?=[가-힣])/g, '(?:\\r\\n)?');
  // Equations are often set in letters of their own: 𝑓(𝑥).
  if (mathLetter.test(pageText)) {
    text = text.replace(mathLetters, (letter) => letter.normalize('NFKC').padEnd(letter.length, filler));
    pattern = pattern.replace(/(?<!\\)[\p{L}\d]/gu, `$&${filler}?`);
  }
  return Array.from(text.matchAll(new RegExp(pattern, 'giu')), ({ 0: found, index }) => ({
    page,
    start: index,
    end: index + found.length,
  }));
}

export function stepMatchIndex(index: number, count: number, direction: 1 | -1): number {
  return count === 0 ? -1 : (index + direction + count) % count;
}

/** Stops before the next page when the signal aborts, with what it has by then. */
export async function searchDocument(
  doc: PdfDocument,
  query: string,
  signal: AbortSignal,
): Promise<FindResult> {
  const byPage: PdfFindMatch[][] = [];
  let somePagesFailed = false;
  for (let page = 1; page <= doc.pageCount && !signal.aborted; page++) {
    const pageText = await loadPlainText(doc, page).catch(() => null);
    if (pageText === null) somePagesFailed = true;
    else byPage.push(findMatches(pageText, query, page));
  }
  return { matches: byPage.flat(), somePagesFailed };
}
