// The engine's worker. It serves one request at a time, in the order of arrival.
import { NO_TABLE } from '#shared/pdf-search';
import { fitBitmap } from '../geometry.ts';
import {
  FAILURES,
  MAX_DOCUMENT_BYTES,
  type PdfEngineReply,
  type PdfEngineRequest,
  type RequestKind,
  type RequestOf,
  type ResultOf,
} from '../protocol.ts';
import { packTextLayer } from '../text-layer.ts';
import { hideMarks } from './annotations.ts';
import { adoptCanvas, contextOf, dropCanvas, paintLent, withinFrame } from './canvases.ts';
import { closeDocument, documentToShow, fetchDocument, keepDocument, wholeDocument } from './documents.ts';
import { extractPages } from './extract-pages.ts';
import { offerFallbackFonts, warmKoreanFont } from './fallback-fonts.ts';
import { encodeJpeg, jpegPaper } from './jpeg.ts';
import { LoadedFile } from './loaded-file.ts';
import { withPagePixels } from './page-pixels.ts';
import { readPageLabels, readPlainText, readTextLayer } from './page-text.ts';
import { Pdfium, Refusal } from './pdfium.ts';
import { isPrint } from './print-mark.ts';
import { warmCode, warmMemory } from './warm-up.ts';

let pdfium: Pdfium | undefined;
/** Where the file that is arriving lies in the engine's memory; they come one at a time. */
let arriving = 0;

const operations: {
  [Kind in RequestKind]: (request: RequestOf<Kind>) => ResultOf<Kind> | Promise<ResultOf<Kind>>;
} = {
  async load({ module }) {
    pdfium = await Pdfium.load(module);
    offerFallbackFonts(pdfium);
    warmCode(pdfium);
  },
  warm() {
    if (!pdfium) throw new Refusal('load');
    warmMemory(pdfium);
    warmKoreanFont();
  },
  async open({ document, size, offset, piece }) {
    if (!pdfium) throw new Refusal('load');
    if (size === 0 || size > MAX_DOCUMENT_BYTES) throw new Refusal('documentSize');
    if (offset === 0) arriving = pdfium.allocate(size + NO_TABLE.length);
    pdfium.write(arriving + offset, piece);
    if (offset + piece.length === size)
      keepDocument(document, await LoadedFile.checked(pdfium, arriving, size));
    return piece;
  },
  fetch(request) {
    if (!pdfium) throw new Refusal('load');
    return fetchDocument(pdfium, request);
  },
  bytes: async (request) => (await wholeDocument(request)).copyOfFile(),
  close: closeDocument,
  viewports: async (request) => (await wholeDocument(request)).viewports(),
  text: async (request) => packTextLayer(readTextLayer(await wholeDocument(request), request.page)),
  plainText: async (request) => readPlainText(await wholeDocument(request), request.page),
  render: async (request) =>
    withPagePixels(await wholeDocument(request), request, ({ width, height, data }) => ({
      width,
      height,
      data: data.slice(),
    })),
  async thumbnail({ document, page, width }) {
    const source = await wholeDocument({ document });
    const viewport = source.viewport(page);
    const size = fitBitmap({ width, height: (width * viewport.height) / viewport.width });
    const canvas = new OffscreenCanvas(size.width, size.height);
    withPagePixels(source, { page, ...size }, (pixels) => contextOf(canvas).putImageData(pixels, 0, 0));
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
    canvas.width = 0;
    return jpeg;
  },
  async jpeg(request) {
    const source = await wholeDocument(request);
    withPagePixels(source, request, (pixels) => jpegPaper(pixels).putImageData(pixels, 0, 0));
    return encodeJpeg(request);
  },
  compress({ picture, ...limits }) {
    jpegPaper(picture).drawImage(picture, 0, 0);
    picture.close();
    return encodeJpeg(limits);
  },
  labels: async (request) => readPageLabels(await wholeDocument(request)),
  isPrint: async (request) => isPrint(await wholeDocument(request)),
  hideMarks: async (request) => hideMarks(await wholeDocument(request), request.page),
  extract: async (request) => extractPages(await wholeDocument(request), request.pages),
  adoptCanvas: ({ canvas, surface }) => adoptCanvas(canvas, surface),
  dropCanvas: ({ canvas }) => dropCanvas(canvas),
  async draw(request) {
    const source = await documentToShow(request);
    await withinFrame(() => withPagePixels(source, request, (pixels) => paintLent(request.canvas, pixels)));
  },
};

/** The buffers of a result move to the page instead of being copied. */
function buffersOf(result: unknown): ArrayBufferLike[] {
  const values = ArrayBuffer.isView(result)
    ? [result]
    : result instanceof Object
      ? Object.values(result)
      : [];
  return values.filter(ArrayBuffer.isView).map((view) => view.buffer);
}

async function serve<Kind extends RequestKind>({ id, kind, request }: PdfEngineRequest<Kind>): Promise<void> {
  try {
    const result = await operations[kind](request);
    postMessage({ id, result } satisfies PdfEngineReply, { transfer: buffersOf(result) });
  } catch (error) {
    const message = (error instanceof Error && error.message) || FAILURES.unknown;
    const refusal = error instanceof Refusal ? error.kind : undefined;
    postMessage({ id, error: message, refusal } satisfies PdfEngineReply);
  }
}

let served = Promise.resolve();
addEventListener('message', ({ data }: MessageEvent<PdfEngineRequest>) => {
  served = served.then(() => serve(data));
});
