import { wordsOf } from './runs.ts';

/** Lengths are in twentieths of a point, as Word measures. */
const USUAL_TEXT_WIDTH = 9000;
const USUAL_TEXT_HEIGHT = 13_000;
const LETTER_WIDTH = 110;
export const LINE_HEIGHT = 280;
/** Tables side by side may cover each other this much. */
const CELL_MARGINS = 216;
/** Less isn't enough for text beside a table. */
const ROOM_FOR_TEXT = 2000;
const FLOATING = '<w:tblpPr';
/** For each twentieth of a point. */
export const EMU = 635;

export const numberIn = (tag: string, attribute: string) =>
  Number(new RegExp(` ${attribute}="(-?\\d+)"`).exec(tag)?.[1] ?? 0);

interface Page {
  margin: number;
  /** Of its text. */
  width: number;
  height: number;
  lineHeight: number;
}

function pageOf(xml: string, lineHeight = LINE_HEIGHT): Page {
  const [size = '', margins = ''] = [/<w:pgSz\b[^<>]*>/, /<w:pgMar\b[^<>]*>/].map(
    (tag) => tag.exec(xml)?.[0],
  );
  const margin = numberIn(margins, 'w:left');
  const width = numberIn(size, 'w:w') - margin - numberIn(margins, 'w:right');
  const height = numberIn(size, 'w:h') - numberIn(margins, 'w:top') - numberIn(margins, 'w:bottom');
  return {
    margin,
    width: width > 0 ? width : USUAL_TEXT_WIDTH,
    height: height > 0 ? height : USUAL_TEXT_HEIGHT,
    lineHeight,
  };
}

/** How wide a column of the section is that ends with these settings. */
export function columnWidth(settings: string): number {
  const columns = /<w:cols\b[^<>]*>/.exec(settings)?.[0] ?? '';
  const count = numberIn(columns, 'w:num') || 1;
  return (pageOf(settings).width - (count - 1) * numberIn(columns, 'w:space')) / count;
}

/** Hangul and Chinese signs are twice as wide as others. */
const widthOf = (text: string) =>
  (text.length + (text.match(/[\u1100-\uffdc]/g)?.length ?? 0)) * LETTER_WIDTH;

const sumOf = (parts: string[], measure: (part: string) => number) =>
  parts.reduce((sum, part) => sum + measure(part), 0);

/** What stands before each end. */
const endedBy = (end: string, xml: string) => xml.split(end).slice(0, -1);

/** About how high a text is. */
function heightOf(text: string, width: number, lineHeight: number): number {
  return sumOf(endedBy('</w:p>', text), (paragraph) => {
    const lines = Math.max(1, Math.ceil(widthOf(wordsOf(paragraph)) / width));
    const pictures = paragraph.match(/<w:object\b[^<>]*>|<wp:extent\b[^<>]*>/g) ?? [];
    const heightOfPicture = (tag: string) => Math.max(numberIn(tag, 'w:dyaOrig'), numberIn(tag, 'cy') / EMU);
    return lines * lineHeight + sumOf(pictures, heightOfPicture);
  });
}

/** `text` begins within the tag that lets a table float, and ends before the next such tag. */
function readTable(text: string, page: Page) {
  const end = text.indexOf('</w:tbl>');
  const table = end < 0 ? text : text.slice(0, end);
  const after = text.slice(table.length);
  const place = table.slice(0, table.indexOf('>'));
  const columns = table.match(/<w:gridCol\b[^<>]*>/g) ?? [];
  const width = sumOf(columns, (column) => numberIn(column, 'w:w')) || page.width;
  const side = /w:tblpXSpec="(\w+)"/.exec(place)?.[1];
  const room = page.width - width;
  const start = numberIn(place, 'w:tblpX') - (place.includes('w:horzAnchor="page"') ? page.margin : 0);
  const left = side ? ({ center: room / 2, right: room, outside: room }[side] ?? 0) : start;
  const cellWidth = width / (columns.length || 1);
  const height = sumOf(endedBy('</w:tr>', table), (row) => {
    const cells = endedBy('</w:tc>', row).map((cell) => heightOf(cell, cellWidth, page.lineHeight));
    return cells.reduce((longest, each) => Math.max(longest, each), 0);
  });
  return { width, side, left, height, after, heightAfter: heightOf(after, page.width, page.lineHeight) };
}

type Table = ReturnType<typeof readTable>;

function overlaps(table: Table, next: Table, page: Page): boolean {
  const [first, second] = next.left < table.left ? [next, table] : [table, next];
  const isBeside = second.left - first.left > first.width - CELL_MARGINS;
  // Of two at the same edge, LibreOffice moves one aside.
  const hasRoom = /left|right/.test(table.side ?? '') && table.side === next.side;
  return (
    table.heightAfter < table.height / 2 && !isBeside && !(hasRoom && table.width + next.width < page.width)
  );
}

/** Text goes around a floating table, but not in headers and footers. */
function coversWords({ left, width, after }: Table, page: Page): boolean {
  const paragraph = endedBy('</w:p>', after).find(wordsOf) ?? '';
  const length = Math.min(page.width, widthOf(wordsOf(paragraph)));
  const side = /<w:jc w:val="(\w+)"/.exec(paragraph)?.[1] ?? '';
  const start = (page.width - length) * ({ center: 0.5, right: 1, end: 1 }[side] ?? 0);
  return length > 0 && start < left + width && left < start + length;
}

/**
 * LibreOffice 7.4 can't break a floating table at the end of a page, and lays one on the other, or on the words of a
 * header. Such are set into the text.
 */
export function settleTables(xml: string, lineHeight?: number): string {
  const [start = '', ...texts] = xml.split(FLOATING);
  if (texts.length === 0) return xml;
  const page = pageOf(xml, lineHeight);
  const isMargin = /<w:(?:hdr|ftr)\b/.test(start);
  const tables = texts.map((text) => readTable(text, page));
  const settled = texts.map((text, index) => {
    const [table, next] = [tables[index], tables[index + 1]];
    const isWide = table && page.width - table.width < ROOM_FOR_TEXT;
    const floats =
      table &&
      table.height < page.height * (isWide ? 0.5 : 0.85) &&
      !(next && overlaps(table, next, page)) &&
      !(isMargin && coversWords(table, page));
    if (floats) return FLOATING + text;
    const indent = `<w:tblInd w:w="${Math.round(table?.left ?? 0)}" w:type="dxa"/>`;
    return indent + text.slice(text.indexOf('>') + 1);
  });
  return start + settled.join('');
}
