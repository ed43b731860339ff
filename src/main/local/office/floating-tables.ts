const FLOATING = '<w:tblpPr';
/** In twentieths of a point, as Word measures. */
const USUAL_TEXT_WIDTH = 9000;
const LETTER_WIDTH = 110;
const LINE_HEIGHT = 280;
/** Tables side by side may cover each other this much. */
const CELL_MARGINS = 216;
const LINES_ON_PAGE = 40;
/** For each twentieth of a point. */
export const EMU = 635;

export const numberIn = (tag: string, attribute: string) =>
  Number(new RegExp(` ${attribute}="(-?\\d+)"`).exec(tag)?.[1] ?? 0);

interface Page {
  margin: number;
  /** Of its text. */
  width: number;
}

function pageOf(xml: string): Page {
  const [size = '', margins = ''] = [/<w:pgSz\b[^<>]*>/, /<w:pgMar\b[^<>]*>/].map(
    (tag) => tag.exec(xml)?.[0],
  );
  const margin = numberIn(margins, 'w:left');
  return { margin, width: numberIn(size, 'w:w') - margin - numberIn(margins, 'w:right') || USUAL_TEXT_WIDTH };
}

/** How wide a column of the section is that ends with these settings. */
export function columnWidth(settings: string): number {
  const columns = /<w:cols\b[^<>]*>/.exec(settings)?.[0] ?? '';
  const count = numberIn(columns, 'w:num') || 1;
  return (pageOf(settings).width - (count - 1) * numberIn(columns, 'w:space')) / count;
}

/** About how high a text is that runs in so many columns. */
function linesOf(text: string, width: number, columns = 1): number {
  const letters = [...text.matchAll(/<w:t\b[^<>]*>([^<]*)/g)].reduce(
    (sum, [, words = '']) => sum + words.length,
    0,
  );
  const heights = [...text.matchAll(/<w:object\b[^<>]*>|<wp:extent\b[^<>]*>/g)].map(([picture]) =>
    Math.max(numberIn(picture, 'w:dyaOrig'), numberIn(picture, 'cy') / EMU),
  );
  const pictures = heights.reduce((sum, height) => sum + height, 0) / LINE_HEIGHT;
  return (text.split('</w:p>').length + pictures) / columns + (letters * LETTER_WIDTH) / width;
}

/** `text` begins within the tag that lets a table float, and ends before the next such tag. */
function readTable(text: string, page: Page) {
  const end = text.indexOf('</w:tbl>');
  const table = end < 0 ? text : text.slice(0, end);
  const place = table.slice(0, table.indexOf('>'));
  const columns = [...table.matchAll(/<w:gridCol\b[^<>]*>/g)].map(([column]) => numberIn(column, 'w:w'));
  const width = columns.reduce((sum, column) => sum + column, 0) || page.width;
  const side = /w:tblpXSpec="(\w+)"/.exec(place)?.[1];
  const room = page.width - width;
  const start = numberIn(place, 'w:tblpX') - (place.includes('w:horzAnchor="page"') ? page.margin : 0);
  const left = side ? ({ center: room / 2, right: room, outside: room }[side] ?? 0) : start;
  const lines = linesOf(table, width, columns.length || 1);
  return { width, side, left, lines, linesAfter: linesOf(text.slice(table.length), page.width) };
}

type Table = ReturnType<typeof readTable>;

function overlaps(table: Table, next: Table, page: Page): boolean {
  const [first, second] = next.left < table.left ? [next, table] : [table, next];
  const isBeside = second.left - first.left > first.width - CELL_MARGINS;
  // Of two at the same edge, LibreOffice moves one aside.
  const hasRoom = /left|right/.test(table.side ?? '') && table.side === next.side;
  return (
    table.linesAfter < table.lines / 2 && !isBeside && !(hasRoom && table.width + next.width < page.width)
  );
}

/** LibreOffice can't break a floating table at the end of a page, and lays one on the other. Such are set into the text. */
export function settleTables(xml: string): string {
  const [start = '', ...texts] = xml.split(FLOATING);
  if (texts.length === 0) return xml;
  const page = pageOf(xml);
  const tables = texts.map((text) => readTable(text, page));
  const settled = texts.map((text, index) => {
    const [table, next] = [tables[index], tables[index + 1]];
    const floats = table && table.lines < LINES_ON_PAGE && !(next && overlaps(table, next, page));
    return floats ? FLOATING + text : text.slice(text.indexOf('>') + 1);
  });
  return start + settled.join('');
}
