import { EMU, LINE_HEIGHT, numberIn } from './tables.ts';

/** Up to the end of the tag. Nothing in a paragraph's own tag or its settings stands in quotes with a ">". */
const KEEP = '<w:keepNext/>';

function keepWithNext(paragraph: string): string {
  const end = paragraph.indexOf('>') + 1;
  const tag = paragraph.slice(0, end);
  if (tag.endsWith('/>')) return `${tag.slice(0, -2)}><w:pPr>${KEEP}</w:pPr></w:p>${paragraph.slice(end)}`;
  const rest = paragraph.slice(end);
  return rest.startsWith('<w:pPr>')
    ? `${tag}<w:pPr>${KEEP}${rest.slice('<w:pPr>'.length)}`
    : `${tag}<w:pPr>${KEEP}</w:pPr>${rest}`;
}

/** How far below the top of its paragraph the picture ends. */
function reachOf(paragraph: string): number {
  const anchors = paragraph.split('<wp:anchor').slice(1);
  return anchors.reduce((reach, anchor) => {
    const place = anchor.slice(anchor.indexOf('<wp:positionV'), anchor.indexOf('</wp:positionV>'));
    if (!/relativeFrom="(?:paragraph|line)"/.test(place) || !anchor.includes('<pic:pic')) return reach;
    const offset = Number(/<wp:posOffset>(-?\d+)/.exec(place)?.[1] ?? 0);
    return Math.max(reach, (offset + numberIn(anchor, 'cy')) / EMU);
  }, 0);
}

/**
 * Many a picture floats over the empty lines that its author left for it. LibreOffice 7.4 lets it run off the page when
 * that ends among them, so they stay together.
 */
export function keepPicturesWithLines(xml: string): string {
  if (!xml.includes('<wp:anchor')) return xml;
  let left = 0;
  const paragraphs = xml.split(/(?=<w:p[ />])/);
  return paragraphs
    .map((paragraph, index) => {
      const next = paragraphs[index + 1] ?? '';
      left = Math.max(left, reachOf(paragraph)) - LINE_HEIGHT;
      const isEmpty = !/<w:(?:t|tab|br|tbl|sectPr|object|drawing|pict)\b|<m:oMath|<\/w:t[cx]/.test(next);
      if (left <= 0 || !isEmpty) left = 0;
      return left > 0 ? keepWithNext(paragraph) : paragraph;
    })
    .join('');
}
