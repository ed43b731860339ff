// The engine writes an element for each letter, each with a list of some fifteen fonts. Their number and
// their length decide how long the browser takes to read and to print a page.

/** Letters in a row that have the same fonts. */
const SAME_FONTS =
  /<text [^>]*?( font-family="[^"]*")[^>]*>[^<]*<\/text>(?:\s*<text [^>]*?\1[^>]*>[^<]*<\/text>)*/g;

/** Two or more syllables in a row that differ in nothing but their place along the line. */
const SYLLABLES = /<text x="[\d.]+" (y="[^>]*)>[가-힣]<\/text>(?:\s*<text x="[\d.]+" \1>[가-힣]<\/text>)+/g;
const SYLLABLE = /<text x="([\d.]+)" [^>]*>(.)/g;

/** A condensed syllable, which the engine places by a transform. */
const CONDENSED = /<text transform="translate\(([\d.]+),([\d.]+)\) scale\(([\d.]+),1\)"(?=[^>]*>[가-힣]<)/g;

function joinSyllables(row: string, attributes: string): string {
  if (/textLength|rotate|matrix/.test(attributes)) return row;
  const syllables = [...row.matchAll(SYLLABLE)];
  const places = syllables.map(([, x]) => x).join(' ');
  return `<text x="${places}" ${attributes}>${syllables.map(([, , letter]) => letter).join('')}</text>`;
}

/** The same drawing, in a fraction of the markup. */
export function compact(markup: string): string {
  return markup
    .replace(SAME_FONTS, (row, fonts: string) => `<g${fonts}>${row.replaceAll(fonts, '')}</g>`)
    .replace(CONDENSED, (_, x, y, scale) => `<text x="${x / scale}" y="${y}" transform="scale(${scale},1)"`)
    .replace(SYLLABLES, joinSyllables);
}
