// How much room texts take, about. All lengths are in twentieths of a point, as Word measures.
import { wordsOf } from './markup.ts';

const USUAL_TEXT_WIDTH = 9000;
const USUAL_TEXT_HEIGHT = 13_000;
const LETTER_WIDTH = 110;
export const LINE_HEIGHT = 280;
/** For each twentieth of a point. */
export const EMU = 635;

export const numberIn = (tag: string, attribute: string) =>
  Number(new RegExp(` ${attribute}="(-?\\d+)"`).exec(tag)?.[1] ?? 0);

export interface Page {
  margin: number;
  /** Of its text. */
  width: number;
  height: number;
  lineHeight: number;
}

export function pageOf(xml: string, lineHeight = LINE_HEIGHT): Page {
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
export const widthOf = (text: string) =>
  (text.length + (text.match(/[\u1100-\uffdc]/g)?.length ?? 0)) * LETTER_WIDTH;

export const sumOf = (parts: string[], measure: (part: string) => number) =>
  parts.reduce((sum, part) => sum + measure(part), 0);

/** What stands before each end. */
export const endedBy = (end: string, xml: string) => xml.split(end).slice(0, -1);

/** About how high a text is. */
export function heightOf(text: string, { width, lineHeight }: Pick<Page, 'width' | 'lineHeight'>): number {
  return sumOf(endedBy('</w:p>', text), (paragraph) => {
    const lines = Math.max(1, Math.ceil(widthOf(wordsOf(paragraph)) / width));
    const pictures = paragraph.match(/<w:object\b[^<>]*>|<wp:extent\b[^<>]*>/g) ?? [];
    const heightOfPicture = (tag: string) => Math.max(numberIn(tag, 'w:dyaOrig'), numberIn(tag, 'cy') / EMU);
    return lines * lineHeight + sumOf(pictures, heightOfPicture);
  });
}
