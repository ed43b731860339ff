import { keepTogether } from './keep-together.ts';
import { wordsOf } from './markup.ts';
import { endedBy, heightOf, numberIn, type Page, pageOf, sumOf, widthOf } from './measures.ts';

const FLOATING = '<w:tblpPr';
/** Tables side by side may cover each other this much. */
const CELL_MARGINS = 216;
/** Less isn't enough for text beside a table. */
const ROOM_FOR_TEXT = 2000;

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
  const cellSize = { width: width / (columns.length || 1), lineHeight: page.lineHeight };
  const height = sumOf(endedBy('</w:tr>', table), (row) => {
    const cells = endedBy('</w:tc>', row).map((cell) => heightOf(cell, cellSize));
    return cells.reduce((longest, each) => Math.max(longest, each), 0);
  });
  return { width, side, left, height, after, heightAfter: heightOf(after, page) };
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
 * header. Such are set into the text. The others run off the page, unless it has room for what stands beside them.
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
    if (floats) {
      const end = text.length - table.after.length;
      return FLOATING + text.slice(0, end) + keepTogether(table.after, table.height, page);
    }
    const indent = `<w:tblInd w:w="${Math.round(table?.left ?? 0)}" w:type="dxa"/>`;
    return indent + text.slice(text.indexOf('>') + 1);
  });
  return start + settled.join('');
}
