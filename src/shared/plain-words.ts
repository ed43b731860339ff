/**
 * On one line, with one space between its words. Single spaces are left in place, which makes it several times
 * quicker on a long text.
 */
export const singleSpaced = (text: string) => text.replace(/\s{2,}|[^\S ]/g, ' ').trim();

/** Like `slice`, but a letter that takes two units, such as 𝑥, stays whole. Pieces that follow each other lose nothing. */
export function cutText(text: string, start: number, end = text.length): string {
  const placeOf = (index: number) => index - Number(/[\udc00-\udfff]/.test(text.charAt(index)));
  return text.slice(placeOf(start), placeOf(end));
}

const otherSigns = /[^\0-\x7f가-힣]/;

/** With the signs of a keyboard: whoever copies a text often types its quotes, dashes and tildes anew. */
export function withPlainSigns(text: string): string {
  if (!otherSigns.test(text)) return text;
  return text
    .normalize('NFC')
    .replace(/[\u00ad\u200b-\u200f\u202a-\u202e\u2060\u2066-\u2069\ufeff]/g, '')
    .replace(/[‘’′]/g, "'")
    .replace(/[“”]/g, '"')
    .replace(/[‐-―−]/g, '-')
    .replace(/[～∼〜]/g, '~')
    .replace(/∗/g, '*')
    .replace(/∣/g, '|');
}

/** For comparing names and quotes, whatever their case, spacing and width of letters. */
export const normalized = (text: string) => singleSpaced(text.normalize('NFKC').toLowerCase());

/**
 * For comparing a quote with its page, where a line's end may have divided a word: "undecid-ability". "well-known" loses
 * its hyphen too, on both sides.
 */
export const withWholeWords = (text: string) => text.replace(/(?<=\p{L}{2})[-‐]\s*(?=\p{L}{2})/gu, '');
