// The marks of the demo's student, in page units.
import type { PageAnnotations, PdfHighlight, Stroke } from '#core/schemas/annotations';

const BLUE = '#003380';
const RED = '#c0392b';

/** The pen's way through each letter: "x y" points, "|" where it lifts. A small letter is 10 high. */
const letters: Record<string, string> = {
  a: '7 1, 4 0, 1 3, 1 9, 4 9, 7 2, 7 7, 9 10',
  e: '1 6, 6 4, 6 1, 3 0, 0 5, 3 10, 8 8',
  j: '4 0, 3.5 9, 2 15, -1 14 | 4.4 -5, 4.6 -4',
  m: '1 0, 1 10, 2 4, 5 0, 6 10, 7 4, 10 0, 11 8, 13 10',
  s: '6 1, 3 0, 1 3, 6 7, 4 10, 0 9',
  t: '3 -5, 2 6, 3 10, 6 9 | -1 1, 6 0',
  u: '1 0, 1 8, 3 10, 7 4, 7.5 0, 7 7, 9 10',
  x: '0 0, 4 5, 7 10 | 7 0, 3 5, 0 10',
  1: '1 -1, 4 -4, 3.5 3, 3 10',
  2: '1 -1, 4 -4, 7 -1, 0 10, 4 9.5, 8 10',
  3: '1 -3, 5 -4, 6 -1, 3 2, 7 5, 5 10, 0 9',
  '!': '4 -6, 3.4 0, 3 5 | 2.6 9.4, 2.8 10.2',
};

type Point = [x: number, y: number];

const linesOf = (way: string) =>
  way.split('|').map((line) => line.split(',').map((point) => point.trim().split(' ').map(Number) as Point));

/** A smooth line through the points (Catmull-Rom), pressed hardest in its middle. */
function stroke(through: Point[], color: string): Stroke {
  const steps = 8 * (through.length - 1);
  const points = Array.from({ length: steps + 1 }, (_, step) => {
    const [index, t] = [Math.floor(step / 8), (step % 8) / 8];
    const along = (axis: 0 | 1) => {
      const [a = 0, b = 0, c = 0, d = 0] = [-1, 0, 1, 2].map(
        (offset) => through[Math.max(0, Math.min(through.length - 1, index + offset))]?.[axis],
      );
      return b + (t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)))) / 2;
    };
    return { x: along(0), y: along(1), pressure: 0.4 + 0.25 * Math.sin((Math.PI * step) / steps) };
  });
  return { id: crypto.randomUUID(), color, size: 2.2, points, kind: 'ink', createdAt: 0 };
}

const draw = (way: string, color: string) => linesOf(way).map((line) => stroke(line, color));

/** It leans to the right and climbs a little, as a hand does. */
function write(words: string, [left, top]: Point, color: string, scale = 1.5): Stroke[] {
  let start = 0;
  return [...words].flatMap((letter) => {
    const lines = letters[letter] ? linesOf(letters[letter]) : [];
    const place = ([x, y]: Point): Point => [
      left + scale * (start + x - y / 8),
      top + scale * (y - (start + x) / 14),
    ];
    const strokes = lines.map((line) => stroke(line.map(place), color));
    start += Math.max(4, ...lines.flat().map(([x]) => x)) + 2;
    return strokes;
  });
}

/** With its fields in the order of the schema. Otherwise stamping it into the PDF looks like an edit. */
const highlight = (text: string, x: number, y: number, width: number): PdfHighlight => ({
  id: crypto.randomUUID(),
  text,
  color: '#fde047',
  rects: [{ x, y, width, height: 17 }],
  createdAt: 0,
});

/** By the lecture's title, then by page. */
export const marks: Record<string, Record<number, Partial<PageAnnotations>>> = {
  'Week 3 - Convolution': {
    3: {
      strokes: [
        ...write('2', [112, 203], BLUE, 1.2),
        ...write('3', [195, 170], BLUE, 1.2),
        ...write('1', [243, 230], BLUE, 1.2),
        ...write('just a sum!', [482, 102], BLUE),
        ...draw('404 230, 480 232, 570 230, 650 232', BLUE),
      ],
    },
    4: {
      strokes: [
        ...draw('560 172, 470 175, 422 194, 440 224, 526 234, 598 222, 612 194, 580 174, 530 169', RED),
        ...draw('600 176, 612 160, 616 142 | 608 149, 616 141, 622 151', RED),
        ...write('exam!', [588, 116], RED),
      ],
      highlights: [highlight('Send each impulse through the system and add the answers:', 38, 148, 411)],
      texts: [
        { id: 'echoes', x: 400, y: 340, color: BLUE, fontSize: 15, text: 'Each input starts its own echo.' },
      ],
    },
  },
  'Week 6 - Spin one half': {
    1: {
      strokes: draw('80 370, 170 371.5, 280 370, 378 371', RED),
      highlights: [highlight('Compute how a spin turns in a magnetic field', 80, 407, 236)],
    },
  },
};
