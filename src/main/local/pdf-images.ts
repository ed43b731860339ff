import { serveAsset } from '../assets.ts';
import { appOrigin, type Desktop, type HiddenPage, type Serve } from '../platform/port.ts';

const limitMs = 180_000;
const pdfPath = '/lecture.pdf';

/** Draws each page of a PDF as a JPEG data URL. Gives up, with undefined, once they outgrow `maxLength`. */
export type RenderPdf = (
  pdf: Uint8Array,
  limits: { signal: AbortSignal; maxLength: number },
) => Promise<string[] | undefined>;

/** A hidden page does the drawing, and hands over one picture at a time: the host's thread stays free. */
export function pdfRenderer(assetRoot: string, desktop: Pick<Desktop, 'withHiddenPage'>): RenderPdf {
  return (pdf, { signal, maxLength }) => {
    const serve: Serve = async (asked) =>
      asked.url === appOrigin + pdfPath ? new Response(pdf) : serveAsset(asked, assetRoot);
    const url = `${appOrigin}/drelo-parser.html`;
    return desktop.withHiddenPage({ url, serve, limitMs, signal }, (parser) => drawPages(parser, maxLength));
  };
}

async function drawPages(parser: HiddenPage, maxLength: number): Promise<string[] | undefined> {
  const pages = Number(await parser.evaluate(`openPdf('${pdfPath}')`));
  const images: string[] = [];
  let length = 0;
  for (let page = 1; page <= pages; page++) {
    const image = String(await parser.evaluate(`drawPdfPage(${page})`));
    // A canvas that is out of memory returns an empty picture instead of failing.
    if (!image.startsWith('data:image/jpeg;base64,'))
      throw new Error('Could not prepare all PDF pages for the summary.');
    length += image.length;
    if (length > maxLength) return undefined;
    images.push(image);
  }
  return images;
}
