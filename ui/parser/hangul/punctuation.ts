/** A piece of a line, as the engine lays it out. `charX` has the left edge of each character, and the end. */
export interface TextRun {
  text: string;
  x: number;
  y: number;
  h: number;
  charX: number[];
  fontSize: number;
}

const NARROW_SIGN = /^[()[\]/:;.,\-'"!|]$/;
/** Shares of the font size: the room that Hangul's own fonts give such a sign, and the most that it may fill. */
const [WIDE_ROOM, WIDEST_SIGN] = [0.4, 0.5];
const SHARE_FILLED = 0.9;

function widePlaces({ text, x, y, h, charX, fontSize }: TextRun) {
  return [...text].flatMap((sign, index) => {
    const [left = 0, right = 0] = charX.slice(index, index + 2);
    if (!NARROW_SIGN.test(sign) || right - left < WIDE_ROOM * fontSize) return [];
    const width = Math.min((right - left) * SHARE_FILLED, WIDEST_SIGN * fontSize);
    return { sign, left: x + left, top: y, bottom: y + h, width };
  });
}

/**
 * Each character is placed alone, and a PDF reader takes any gap for a space. Other fonts' signs are narrower
 * than the room that they get, so "10/20" would be read as "10/ 20": this widens them.
 */
export function widenPunctuation(drawing: SVGSVGElement, runs: TextRun[]): void {
  const places = runs.flatMap(widePlaces);
  for (const piece of drawing.querySelectorAll('text, tspan')) {
    const text = piece.closest('text');
    if (!text || !NARROW_SIGN.test(piece.textContent)) continue;
    // Condensed text is placed by a transform.
    const matrix = text.transform.baseVal.consolidate()?.matrix;
    const x = matrix?.e ?? Number(piece.getAttribute('x'));
    const y = matrix?.f ?? Number(text.getAttribute('y'));
    const place = places.find(
      ({ sign, left, top, bottom }) =>
        sign === piece.textContent && Math.abs(x - left) < 1 && y > top && y <= bottom,
    );
    if (!place) continue;
    piece.setAttribute('textLength', String(place.width / (matrix?.a || 1)));
    piece.setAttribute('lengthAdjust', 'spacingAndGlyphs');
  }
}
