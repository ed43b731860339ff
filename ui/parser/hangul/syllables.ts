/** Two or more syllables in a row that differ in nothing but their place along the line. */
const SYLLABLES = /<text x="[\d.]+" (y="[^>]*)>[가-힣]<\/text>(?:\s*<text x="[\d.]+" \1>[가-힣]<\/text>)+/g;
const SYLLABLE = /<text x="([\d.]+)" [^>]*>(.)/g;

/** The engine writes an element for each letter, and their number decides how long the browser takes. */
export function joinSyllables(markup: string): string {
  return markup.replace(SYLLABLES, (row, attributes: string) => {
    if (/textLength|transform/.test(attributes)) return row;
    const syllables = [...row.matchAll(SYLLABLE)];
    const places = syllables.map(([, x]) => x).join(' ');
    return `<text x="${places}" ${attributes}>${syllables.map(([, , letter]) => letter).join('')}</text>`;
  });
}
