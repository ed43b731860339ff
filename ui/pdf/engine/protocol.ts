import type { PageSize, PageViewport } from './geometry.ts';
import type { PackedTextLayer } from './text-layer.ts';

export interface PageBitmap extends PageSize {
  /** Red, green, blue and alpha of each pixel, in rows from the top. */
  data: Uint8ClampedArray<ArrayBuffer>;
}

export interface JpegLimits {
  quality: number;
  maxBytes?: number;
}

interface OfDocument {
  document: number;
}

interface OfPage extends OfDocument {
  page: number;
}

export interface FetchedDocument {
  /** Those that the file came with. */
  headers: Record<string, string>;
  /** Of all pages. To ask for them afterwards would cost the first page a frame. */
  viewports: PageViewport[];
}

/** Everything that the engine's worker can be asked, with its answer. */
interface EngineOperations {
  load(request: { module: WebAssembly.Module }): void;
  /** Does ahead what a first page would wait for, at the price of memory. */
  warm(request: null): void;
  /** Takes a piece of a file of `size` bytes, and hands its buffer back for the next. The last piece opens it. */
  open(
    request: OfDocument & { size: number; offset: number; piece: Uint8Array<ArrayBuffer> },
  ): Uint8Array<ArrayBuffer>;
  /**
   * Opens the file at that address. A stored PDF was checked when it came, and is open as soon as `page` can be
   * drawn.
   */
  fetch(request: OfDocument & { url: string; page?: number }): FetchedDocument;
  bytes(request: OfDocument): Uint8Array<ArrayBuffer>;
  close(request: OfDocument): void;
  viewports(request: OfDocument): PageViewport[];
  text(request: OfPage): PackedTextLayer;
  plainText(request: OfPage): string;
  render(request: OfPage & PageSize): PageBitmap;
  thumbnail(request: OfPage & { width: number }): Blob;
  jpeg(request: OfPage & PageSize & JpegLimits): Blob;
  compress(request: JpegLimits & { picture: ImageBitmap }): Blob;
  labels(request: OfDocument): string[] | null;
  isPrint(request: OfDocument): boolean;
  hideMarks(request: OfPage): void;
  extract(request: OfDocument & { pages: number[] }): Uint8Array<ArrayBuffer>;
  adoptCanvas(request: { canvas: number; surface: OffscreenCanvas }): void;
  dropCanvas(request: { canvas: number }): void;
  draw(request: OfPage & PageSize & { canvas: number }): void;
}

export type RequestKind = keyof EngineOperations;
export type RequestOf<Kind extends RequestKind> = Parameters<EngineOperations[Kind]>[0];
export type ResultOf<Kind extends RequestKind> = ReturnType<EngineOperations[Kind]>;

export interface PdfEngineRequest<Kind extends RequestKind = RequestKind> {
  id: number;
  kind: Kind;
  request: RequestOf<Kind>;
}

/** Without a `refusal`, the engine stopped in the middle of its work, and its memory can't be trusted any more. */
export type PdfEngineReply =
  { id: number; result: unknown } | { id: number; error: string; refusal?: keyof typeof FAILURES };

export const MAX_DOCUMENT_BYTES = 100 * 1024 * 1024;

export const FAILURES = {
  load: 'PDF engine could not load',
  fetch: 'PDF engine could not fetch this document',
  documentSize: 'Invalid PDF document size',
  memory: 'PDF engine ran out of memory',
  open: 'PDF engine could not open this document',
  password: 'PDF document needs a password',
  closed: 'PDF document is closed',
  page: 'PDF engine could not load this page',
  text: 'PDF engine could not read this page',
  textSize: 'PDF text is too large',
  bitmapSize: 'Invalid PDF bitmap size',
  allocation: 'PDF engine could not allocate a bitmap',
  bitmap: 'PDF engine returned an invalid bitmap',
  split: 'Could not split this PDF.',
  unknown: 'PDF engine failed',
} as const;
