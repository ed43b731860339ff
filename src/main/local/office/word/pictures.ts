import { atParagraphs, withSetting } from './markup.ts';
import { EMU, LINE_HEIGHT, numberIn } from './measures.ts';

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
  const paragraphs = xml.split(atParagraphs);
  return paragraphs
    .map((paragraph, index) => {
      const next = paragraphs[index + 1] ?? '';
      left = Math.max(left, reachOf(paragraph)) - LINE_HEIGHT;
      const isEmpty = !/<w:(?:t|tab|br|tbl|sectPr|object|drawing|pict)\b|<m:oMath|<\/w:t[cx]/.test(next);
      if (left <= 0 || !isEmpty) left = 0;
      return left > 0 ? withSetting(paragraph, '<w:keepNext/>') : paragraph;
    })
    .join('');
}

const PICTURE_TYPE = 'type="#_x0000_t75"';

/** LibreOffice 7.4 frames older pictures that leave their looks to a type which another part of the file describes. */
export const withoutFrames = (xml: string): string =>
  xml.replace(/<v:shape [^<>]*/g, (shape) =>
    shape.includes(PICTURE_TYPE) && !shape.includes(' stroked=')
      ? shape.replace(PICTURE_TYPE, `${PICTURE_TYPE} stroked="f"`)
      : shape,
  );
