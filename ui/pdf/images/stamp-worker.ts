// Paints, crops and encodes stamps. On the page's thread, saving a full page would hold up the pen.
import { fillShape, type Rect, type Shape } from '../marks/index.ts';
import { createPaper } from './canvas.ts';

export interface StampRequest {
  /** In pixels of the page at `scale`. */
  area: Rect;
  scale: number;
  shapes: ReadableStream<Shape[]>;
  /** A picture of `area`, drawn by the page: only that has the fonts. */
  words?: ImageBitmap;
}

export interface Stamp {
  png: Uint8Array<ArrayBuffer>;
  pixels: Rect;
}

/** No stamp and no error when nothing was painted. */
export interface StampReply {
  stamp?: Stamp;
  error?: unknown;
}

function paintedPart({ data, width, height }: ImageData): Rect | undefined {
  const pixels = new Uint32Array(data.buffer);
  let [left, right, top, bottom] = [width, 0, height, 0];
  for (let y = 0; y < height; y++) {
    const row = y * width;
    let [first, end] = [0, width];
    while (first < end && pixels[row + first] === 0) first++;
    while (first < end && pixels[row + end - 1] === 0) end--;
    if (first === end) continue;
    [left, right, top, bottom] = [Math.min(left, first), Math.max(right, end), Math.min(top, y), y + 1];
  }
  return bottom > top ? { x: left, y: top, width: right - left, height: bottom - top } : undefined;
}

async function paint({ area, scale, shapes, words }: StampRequest): Promise<Stamp | undefined> {
  const paper = createPaper(area);
  if (words) paper.drawImage(words, 0, 0);
  paper.setTransform(scale, 0, 0, scale, -area.x, -area.y);
  for await (const some of shapes) for (const shape of some) fillShape(paper, shape);
  const painted = paintedPart(paper.getImageData(0, 0, area.width, area.height));
  if (!painted) return undefined;

  const cropped = createPaper(painted);
  cropped.drawImage(paper.canvas, -painted.x, -painted.y);
  const png = new Uint8Array(await (await cropped.canvas.convertToBlob()).arrayBuffer());
  return { png, pixels: { ...painted, x: area.x + painted.x, y: area.y + painted.y } };
}

addEventListener('message', ({ data, ports: [port] }: MessageEvent<StampRequest>) => {
  const reply = (answer: StampReply) => port?.postMessage(answer);
  paint(data).then(
    (stamp) => reply({ stamp }),
    (error) => reply({ error }),
  );
});
