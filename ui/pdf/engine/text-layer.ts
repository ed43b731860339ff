import type { Point, ViewportRect } from './geometry.ts';

export interface TextLayerCharacter {
  text: string;
  /** Its range in the page's text, in UTF-16 units. */
  offset: number;
  endOffset: number;
  /** Tight around the ink. */
  box: ViewportRect | null;
  /** As high as the line. */
  hitBox: ViewportRect | null;
  origin?: Point;
  /** The reading direction. */
  advance?: Point;
}

export interface PageTextLayer {
  text: string;
  characters: TextLayerCharacter[];
}

/** Thousands of small objects would cost the page a frame to receive; one array costs nothing. */
export interface PackedTextLayer {
  text: string;
  numbers: Float32Array<ArrayBuffer>;
}

/** Where each field lies among a character's numbers. An absent field is NaN. */
const AT = { length: 0, box: 1, hitBox: 5, origin: 9, advance: 11 };
const STRIDE = 13;

export function packTextLayer({ text, characters }: PageTextLayer): PackedTextLayer {
  const numbers = new Float32Array(characters.length * STRIDE).fill(Number.NaN);
  const putRect = (at: number, rect: ViewportRect | null) =>
    rect && numbers.set([rect.left, rect.right, rect.top, rect.bottom], at);
  const putPoint = (at: number, point?: Point) => point && numbers.set([point.x, point.y], at);
  characters.forEach((character, index) => {
    const start = index * STRIDE;
    numbers[start + AT.length] = character.text.length;
    putRect(start + AT.box, character.box);
    putRect(start + AT.hitBox, character.hitBox);
    putPoint(start + AT.origin, character.origin);
    putPoint(start + AT.advance, character.advance);
  });
  return { text, numbers };
}

export function unpackTextLayer({ text, numbers }: PackedTextLayer): PageTextLayer {
  const read = (at: number) => numbers[at] ?? Number.NaN;
  const rect = (at: number) =>
    read(at + 1) > read(at) && read(at + 3) > read(at + 2)
      ? { left: read(at), right: read(at + 1), top: read(at + 2), bottom: read(at + 3) }
      : null;
  const point = (at: number) => (Number.isNaN(read(at)) ? undefined : { x: read(at), y: read(at + 1) });
  const characters: TextLayerCharacter[] = [];
  for (let start = 0, offset = 0; start < numbers.length; start += STRIDE) {
    const endOffset = offset + read(start + AT.length);
    characters.push({
      text: text.slice(offset, endOffset),
      offset,
      endOffset,
      box: rect(start + AT.box),
      hitBox: rect(start + AT.hitBox),
      origin: point(start + AT.origin),
      advance: point(start + AT.advance),
    });
    offset = endOffset;
  }
  return { text, characters };
}
