import type { ParserRequest } from '#contracts/parser';
import type { ParserPage, WithParser } from './page.ts';

/** Enough to keep the page's workers busy while pictures are handed over. */
const PAGES_AT_ONCE = 8;

/** Draws each page of a PDF as a JPEG data URL. Gives up, with undefined, once they outgrow `maxLength`. */
export type RenderPdf = (
  pdf: Uint8Array,
  limits: { signal: AbortSignal; maxLength: number },
) => Promise<string[] | undefined>;

/** A hidden page does the drawing, and hands over one picture at a time: the host's thread stays free. */
export function pdfRenderer(withParser: WithParser): RenderPdf {
  return (pdf, { signal, maxLength }) =>
    withParser({ signal }, (parser) => drawPages(parser, pdf, maxLength));
}

export async function drawPage(parser: ParserPage, request: ParserRequest<'drawPdfPage'>): Promise<string> {
  const { image } = await parser.call('drawPdfPage', request);
  // A canvas that is out of memory returns an empty picture instead of failing.
  if (!image.startsWith('data:image/jpeg;base64,'))
    throw new Error('Could not prepare all PDF pages for the summary.');
  return image;
}

async function drawPages(
  parser: ParserPage,
  bytes: Uint8Array,
  maxLength: number,
): Promise<string[] | undefined> {
  const { pageCount } = await parser.call('openPdf', { address: parser.offer(bytes) });
  const images: string[] = [];
  let length = 0;
  let next = 1;
  async function drawNext(): Promise<void> {
    while (next <= pageCount && length <= maxLength) {
      const page = next++;
      const image = await drawPage(parser, { page });
      images[page - 1] = image;
      length += image.length;
    }
  }
  await Promise.all(Array.from({ length: PAGES_AT_ONCE }, drawNext));
  return length <= maxLength ? images : undefined;
}
