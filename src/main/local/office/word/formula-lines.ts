import { withPlainBrackets } from './formula-brackets.ts';
import { LONGEST_STYLE, piecesOf } from './formula-pieces.ts';
import { columnWidth, EMU, numberIn } from './measures.ts';

const END = '</m:oMath>';
const END_OF_PARAGRAPH = '</m:oMathPara>';

/** Its width may be a share of the table's, in fiftieths of a percent. */
function cellWidth(tag: string, around: number): number {
  const width = numberIn(tag, 'w:w');
  return (tag.includes('w:type="pct"') ? (around * width) / 5000 : width) || around / 3;
}

const PLACES = /<w:tcW?\b[^<>]*>|<\/w:tc>|<a:ext cx="\d+"|<\/?w:txbxContent>/g;

/** Follows a text into its cells and boxes and out of them. Returns how wide the place is in which it ends. */
function followPlaces(column: number) {
  const widths: number[] = [];
  const current = () => widths.at(-1) ?? column;
  let shape = 0;
  return (text: string): number => {
    for (const [tag] of text.matchAll(PLACES)) {
      if (tag.startsWith('</') || tag.startsWith('<w:tcW')) widths.pop();
      if (tag.startsWith('<a:ext')) shape = numberIn(tag, 'cx') / EMU;
      else if (tag === '<w:txbxContent>') widths.push(shape || current() / 3);
      else if (!tag.startsWith('</')) widths.push(cellWidth(tag, current()));
    }
    return current();
  };
}

function breakInSection(xml: string): string {
  /** What begins a paragraph of formulas. It may hold nothing else, so it ends before an ordinary run and begins anew. */
  let paragraph: string | undefined;
  const widthAfter = followPlaces(columnWidth(xml.slice(xml.lastIndexOf('<w:sectPr'))));

  function breakLast(text: string): string {
    const start = text.lastIndexOf('<m:oMath');
    const from = text.indexOf('>', start) + 1;
    const [before, tag] = [text.slice(0, start), text.slice(start, from)];
    if (start < 0 || tag.length > LONGEST_STYLE) return text + END;
    const opened = before.lastIndexOf('<m:oMathPara>');
    const alignment = /<m:jc [^<>]*>/.exec(before.slice(opened))?.[0] ?? '';
    if (opened > before.lastIndexOf(END_OF_PARAGRAPH))
      paragraph = `<m:oMathPara><m:oMathParaPr>${alignment}</m:oMathParaPr>`;
    else if (before.includes(END_OF_PARAGRAPH)) paragraph = undefined;
    const pieces = piecesOf(withPlainBrackets(text.slice(from)), widthAfter(before)).map((piece) => {
      if (!piece.startsWith('<w:r')) return tag + piece + END;
      return paragraph ? END_OF_PARAGRAPH + piece + paragraph : piece;
    });
    return before + pieces.join('');
  }

  const texts = xml.split(END);
  const rest = texts.pop() ?? '';
  return texts.map(breakLast).join('') + rest;
}

const END_OF_SECTION = '</w:sectPr>';

/** Makes several of each formula that LibreOffice would cut off, or of which it would drop something. */
export const breakFormulas = (xml: string): string =>
  xml.split(END_OF_SECTION).map(breakInSection).join(END_OF_SECTION);
