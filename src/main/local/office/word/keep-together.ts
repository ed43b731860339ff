import { atParagraphs, withSetting } from './markup.ts';
import { heightOf, type Page } from './measures.ts';

const KEEP = '<w:keepNext/>';
/** No line after it stands beside the same thing. */
const LAST = /<w:(?:tbl|sectPr|br w:type="page")\b|<\/w:t(?:c|xbxContent)>/;

/** Has the next page take all lines that stand beside something, if this one hasn't enough room for it. */
export function keepTogether(text: string, height: number, page: Page): string {
  let left = height;
  const [start = '', ...paragraphs] = text.split(atParagraphs);
  const kept = paragraphs.map((paragraph) => {
    left = LAST.test(paragraph) ? 0 : left - Math.max(page.lineHeight, heightOf(paragraph, page));
    return left > 0 ? withSetting(paragraph, KEEP) : paragraph;
  });
  return start + kept.join('');
}
