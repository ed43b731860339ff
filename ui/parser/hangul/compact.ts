// The engine writes an element for each letter, each with a list of some fifteen fonts. Their number and
// their length decide how long the browser takes to read and to print a page.

/** Letters in a row that have the same fonts. */
const SAME_FONTS =
  /<text [^>]*?( font-family="[^"]*")[^>]*>[^<]*<\/text>(?:\s*<text [^>]*?\1[^>]*>[^<]*<\/text>)*/g;

/** Two or more syllables in a row that differ in nothing but their place along the line. */
const SYLLABLES = /<text x="[\d.]+" (y="[^>]*)>[가-힣]<\/text>(?:\s*<text x="[\d.]+" \1>[가-힣]<\/text>)+/g;
const SYLLABLE = /<text x="([\d.]+)" [^>]*>(.)/g;

/** The same for Latin letters and digits, each of which is stretched to the width that the engine expects. */
const STRETCHED = ' textLength="([\\d.]+)" lengthAdjust="spacingAndGlyphs">([A-Za-z\\d])</text>';
const LETTERS = new RegExp(
  `<text x="[\\d.]+" (y="[^>]*?)${STRETCHED}(?:\\s*<text x="[\\d.]+" \\1${STRETCHED})+`,
  'g',
);
const LETTER = new RegExp(`<text x="([\\d.]+)" [^>]*?${STRETCHED}`, 'g');
/** In pixels. Letters that stand further apart are spaced, or belong to two words. */
const TOUCHING = 0.2;

/** A condensed letter, which the engine places by a transform. */
const CONDENSED =
  /<text transform="translate\(([\d.]+),([\d.]+)\) scale\(([\d.]+),1\)"(?=[^>]*>[가-힣A-Za-z\d]<)/g;

/** Pieces in a row that differ in nothing but their place along the line, and the room that they fill. */
const ROOM = '(?: textLength="[^"]*" lengthAdjust="spacingAndGlyphs")?';
const LINE = new RegExp(
  `<text x="[^"]*" (y="[^>]*?)${ROOM}>[^<]*</text>(?:\\s*<text x="[^"]*" \\1${ROOM}>[^<]*</text>)+`,
  'g',
);
const PIECE = new RegExp(`<text( x="[^"]*") [^>]*?(${ROOM})>([^<]*)</text>\\s*`, 'g');

function joinSyllables(row: string, attributes: string): string {
  if (/textLength|rotate|matrix/.test(attributes)) return row;
  const syllables = [...row.matchAll(SYLLABLE)];
  const places = syllables.map(([, x]) => x).join(' ');
  return `<text x="${places}" ${attributes}>${syllables.map(([, , letter]) => letter).join('')}</text>`;
}

/** A word fills the room of its letters. */
function joinWords(row: string, attributes: string): string {
  if (/rotate|matrix/.test(attributes)) return row;
  const words: { left: number; right: number; text: string }[] = [];
  for (const [, x, width, letter = ''] of row.matchAll(LETTER)) {
    const [left, right] = [Number(x), Number(x) + Number(width)];
    const last = words.at(-1);
    if (last && Math.abs(left - last.right) < TOUCHING)
      Object.assign(last, { right, text: last.text + letter });
    else words.push({ left, right, text: letter });
  }
  return words
    .map(
      ({ left, right, text }) =>
        `<text x="${left}" ${attributes} textLength="${right - left}" lengthAdjust="spacingAndGlyphs">${text}</text>`,
    )
    .join('');
}

/** The browser lays out a line of pieces much faster than as many texts. */
const joinPieces = (line: string, attributes: string) =>
  `<text ${attributes}>${line.replace(PIECE, '<tspan$1$2>$3</tspan>')}</text>`;

/** The same drawing, in a fraction of the markup. */
export function compact(markup: string): string {
  return markup
    .replace(SAME_FONTS, (row, fonts: string) => `<g${fonts}>${row.replaceAll(fonts, '')}</g>`)
    .replace(CONDENSED, (_, x, y, scale) => `<text x="${x / scale}" y="${y}" transform="scale(${scale},1)"`)
    .replace(SYLLABLES, joinSyllables)
    .replace(LETTERS, joinWords)
    .replace(LINE, joinPieces);
}
