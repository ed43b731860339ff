// The worker draws straight into canvases that it owns; the page only puts a finished one in its place.
import { type JobOptions, screenEngine } from './client.ts';
import type { PdfDocument } from './document.ts';
import { fitBitmap, type PageSize } from './geometry.ts';
import type { EngineThread } from './thread.ts';

/** Drawing into a used canvas is far quicker than making one, so some are kept: up to 25 MB of them. */
const MAX_SPARE_PIXELS = 6_200_000;
/** Once the student rests on a page, no more are needed: the next page takes the canvas of one that goes. */
const SPARE_MS = 10_000;

export interface PageCanvas {
  element: HTMLCanvasElement;
  /** Aborts when the worker behind the canvas has ended: the page must be drawn again. */
  lost: AbortSignal;
  /** Takes the canvas off the screen and gives it back. */
  release(): void;
}

interface Canvas {
  id: number;
  element: HTMLCanvasElement;
  thread: EngineThread;
  size: PageSize;
}

let lastCanvasId = 0;
/** The oldest first: a canvas is slow for its first two pictures, and these have had the most. */
let spare: Canvas[] = [];
let resting: ReturnType<typeof setTimeout> | undefined;

function takeCanvas(thread: EngineThread, size: PageSize): Canvas {
  spare = spare.filter((canvas) => canvas.thread === thread);
  const fitting = spare.findIndex(
    (canvas) => canvas.size.width === size.width && canvas.size.height === size.height,
  );
  const [used] = spare.splice(Math.max(0, fitting), 1);
  if (used) return { ...used, size };
  const id = ++lastCanvasId;
  const element = Object.assign(document.createElement('canvas'), size);
  const surface = element.transferControlToOffscreen();
  thread.tell('adoptCanvas', { canvas: id, surface }, [surface]);
  return { id, element, thread, size };
}

function giveBack(canvas: Canvas): void {
  canvas.element.remove();
  spare.push(canvas);
  spare.sort((one, other) => one.id - other.id);
  dropSpare(MAX_SPARE_PIXELS);
  clearTimeout(resting);
  resting = setTimeout(dropSpare, SPARE_MS, 0);
}

/** All that are more than so many pixels together. */
function dropSpare(kept: number): void {
  while (spare.reduce((pixels, { size }) => pixels + size.width * size.height, 0) > kept) {
    const latest = spare.pop();
    latest?.thread.tell('dropCanvas', { canvas: latest.id });
  }
}

/** A canvas that shows the page in so many device pixels, or as many as the engine allows. */
export function drawPage(
  { file }: PdfDocument,
  page: number,
  pixels: PageSize,
  options: JobOptions,
): Promise<PageCanvas> {
  const size = fitBitmap(pixels);
  const draw = async (thread: EngineThread) => {
    const canvas = takeCanvas(thread, size);
    try {
      await thread.send('draw', { document: file.id, page, canvas: canvas.id, ...size });
    } catch (error) {
      giveBack(canvas);
      throw error;
    }
    return { element: canvas.element, lost: thread.stopped, release: () => giveBack(canvas) };
  };
  return screenEngine.run(file, draw, options);
}
