// What the workspace sends when it saves a page, made without a browser.
import { crc32, deflateSync } from 'node:zlib';
import type { AnnotationAppearance } from '#contracts/pdf';
import type { PageAnnotations, Stroke } from '#core/schemas/annotations';

function chunk(type: string, data: Buffer) {
  const framed = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)]);
  framed.writeUInt32BE(data.length);
  framed.writeUInt32BE(crc32(framed.subarray(4, -4)), framed.length - 4);
  return framed;
}

/** `pixel` returns red, green, blue and opacity, or grey and opacity. */
export function png(width: number, height: number, pixel: (x: number, y: number) => number[]) {
  const channels = pixel(0, 0).length;
  const rows: number[] = [];
  for (let y = 0; y < height; y++) {
    rows.push(1); // as differences to the pixel on the left
    for (let x = 0, left: number[] = []; x < width; x++) {
      const values = pixel(x, y);
      rows.push(...values.map((value, channel) => value - (left[channel] ?? 0)));
      left = values;
    }
  }
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, channels === 4 ? 6 : 4, 0, 0, 0]);
  header.writeUInt32BE(width);
  header.writeUInt32BE(height, 4);
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.from(rows))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

const halfRed = png(8, 8, (x) => [255, 0, 0, x < 4 ? 255 : 0]);

/** A square from (10, 10) to (50, 50) in the PDF's own space: its left half red, its right half clear. */
export const appearance = (id: string, text: string, image: Uint8Array = halfRed): AnnotationAppearance => ({
  id,
  kind: 'text',
  text,
  png: image,
  rect: [10, 10, 50, 50],
  matrix: [40, 0, 0, 40, 10, 10],
});

/** A page with one text box for each text. Their ids are "note-1", "note-2" and so on. */
export function notes(...words: string[]) {
  const texts = words.map((text, index) => ({
    id: `note-${index + 1}`,
    x: 10,
    y: 30,
    color: 'red',
    fontSize: 16,
    text,
  }));
  const annotations: PageAnnotations = { strokes: [], texts, highlights: [] };
  return { annotations, appearances: texts.map(({ id, text }) => appearance(id, text)) };
}

/** As the pen records them. */
const hundredths = (value: number) => Math.round(value * 100) / 100;

/** Loops of the size of handwritten letters, in rows over a slide. A stroke of more `points` is a whole word. */
export const handwriting = (count: number, { perRow = 64, rowHeight = 16, points = 24 } = {}): Stroke[] =>
  Array.from({ length: count }, (_, letter) => ({
    id: `letter-${letter}`,
    color: '#121722',
    size: 1.5,
    kind: 'ink',
    createdAt: 0,
    points: Array.from({ length: points }, (_, step) => ({
      x: hundredths(20 + ((letter % perRow) * 915) / perRow + step / 4 + 3 * Math.sin(step / 2 + letter)),
      y: hundredths(20 + Math.floor(letter / perRow) * rowHeight + 5 * Math.cos(step / 2.7)),
      pressure: 0.5,
    })),
  }));
