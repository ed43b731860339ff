import { downloadDocumentPdf } from '../data/documents.ts';
import { listen } from '../data/events.ts';
import { readLastDocument } from '../data/recent-files.ts';
import { renderPdfThumbnail } from '../pdf/engine/index.ts';

const THUMBNAIL_MAX_WIDTH = 720;
/** Widths go in steps, so that resizing the window seldom draws anew. */
const WIDTH_STEP = 120;

/** By document; each a JPEG of some ten kilobytes. */
const drawn = new Map<string, { url: string; width: number }>();

// A document that is opened may be written on: its picture serves only until the next is drawn.
listen('desktop:recent-files-changed', () => {
  const picture = drawn.get(readLastDocument() ?? '');
  if (picture) picture.width = 0;
});

// Each drawing holds a whole PDF in memory, so there are two lanes and no more.
let lanes: [Promise<unknown>, Promise<unknown>] = [Promise.resolve(), Promise.resolve()];

function inTurn(work: () => Promise<void>): Promise<void> {
  const done = lanes[0].then(work);
  lanes = [lanes[1], done.catch(() => {})];
  return done;
}

/** In device pixels, for a box of this width. */
export const thumbnailWidth = (boxWidth: number) =>
  Math.min(Math.ceil((boxWidth * devicePixelRatio) / WIDTH_STEP) * WIDTH_STEP, THUMBNAIL_MAX_WIDTH);

export const cachedThumbnail = (documentId: string) => drawn.get(documentId)?.url;

/** Makes `cachedThumbnail` at least this wide. */
export async function drawThumbnail(documentId: string, width: number, signal: AbortSignal): Promise<void> {
  if ((drawn.get(documentId)?.width ?? 0) >= width) return;
  await inTurn(async () => {
    signal.throwIfAborted();
    const picture = await renderPdfThumbnail(await downloadDocumentPdf(documentId), width, signal);
    const before = cachedThumbnail(documentId);
    if (before) URL.revokeObjectURL(before);
    drawn.set(documentId, { url: URL.createObjectURL(picture), width });
  });
}
