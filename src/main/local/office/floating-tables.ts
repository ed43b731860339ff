const FLOATING = '<w:tblpPr';
/** In twentieths of a point, as Word measures. */
const USUAL_TEXT_WIDTH = 9000;
const LETTER_WIDTH = 110;
const LINE_HEIGHT = 280;
const LINES_ON_PAGE = 40;
/** LibreOffice itself sets wider ones into the text. */
const WIDEST_FLOATING = 0.96;
/** For each twentieth of a point. */
const EMU = 635;

const numberIn = (tag: string, attribute: string) =>
  Number(new RegExp(` ${attribute}="(-?\\d+)"`).exec(tag)?.[1] ?? 0);

function textWidthOf(xml: string): number {
  const [size = '', margins = ''] = [/<w:pgSz\b[^<>]*>/, /<w:pgMar\b[^<>]*>/].map(
    (tag) => tag.exec(xml)?.[0],
  );
  return (
    numberIn(size, 'w:w') - numberIn(margins, 'w:left') - numberIn(margins, 'w:right') || USUAL_TEXT_WIDTH
  );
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
function readTable(text: string, textWidth: number) {
  const end = text.indexOf('</w:tbl>');
  const table = end < 0 ? text : text.slice(0, end);
  const place = table.slice(0, table.indexOf('>'));
  const columns = [...table.matchAll(/<w:gridCol\b[^<>]*>/g)].map(([column]) => numberIn(column, 'w:w'));
  const width = columns.reduce((sum, column) => sum + column, 0) || textWidth;
  const left = place.includes('w:tblpXSpec=') ? undefined : numberIn(place, 'w:tblpX');
  const lines = linesOf(table, width, columns.length || 1);
  return { width, left, lines, linesAfter: linesOf(text.slice(table.length), textWidth) };
}

/**
 * LibreOffice can't break a floating table at the end of a page, and may lay one on the other. Those for which there is
 * no room are set into the text.
 */
export function settleTables(xml: string): string {
  const [start = '', ...texts] = xml.split(FLOATING);
  if (texts.length === 0) return xml;
  const textWidth = textWidthOf(xml);
  const tables = texts.map((text) => readTable(text, textWidth));
  const settled = texts.map((text, index) => {
    const [table, next] = [tables[index], tables[index + 1]];
    if (!table) return text;
    const { width, left, lines, linesAfter } = table;
    const isBelowNext =
      left !== undefined &&
      next?.left !== undefined &&
      Math.abs(next.left - left) < width &&
      linesAfter < lines / 2;
    const share = width / textWidth;
    const floats = (share < 0.55 || share > WIDEST_FLOATING) && lines < LINES_ON_PAGE && !isBelowNext;
    return floats ? FLOATING + text : text.slice(text.indexOf('>') + 1);
  });
  return start + settled.join('');
}
