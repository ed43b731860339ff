import { hasArea, type PageViewport, type PdfBox, pageViewport } from '../geometry.ts';
import { type Pdfium, Refusal } from './pdfium.ts';

const EMPTY_PASSWORD = 0;
const PASSWORD_ERROR = 4;
const MEDIA_BOX = 0;
const CROP_BOX = 1;
const LETTER: PdfBox = [0, 612, 0, 792];

/** A file in the engine's memory. */
export class OpenDocument {
  readonly pdfium: Pdfium;
  readonly handle: number;
  /** What draws form fields; absent in a document without any. */
  readonly form?: { info: number; handle: number };
  readonly #block: number;

  /** Takes over the block of the engine's memory that holds the file. */
  constructor(pdfium: Pdfium, block: number, size: number) {
    const { api } = pdfium;
    this.pdfium = pdfium;
    this.#block = block;
    this.handle = api.FPDF_LoadMemDocument(block, size, EMPTY_PASSWORD);
    if (!this.handle) {
      const failure = api.FPDF_GetLastError() === PASSWORD_ERROR ? 'password' : 'open';
      api.free(block);
      throw new Refusal(failure);
    }
    if (api.FPDF_GetFormType(this.handle)) {
      const info = api.PDFiumExt_OpenFormFillInfo();
      this.form = { info, handle: api.PDFiumExt_InitFormFillEnvironment(this.handle, info) };
    }
  }

  close(): void {
    const { api } = this.pdfium;
    if (this.form) {
      api.PDFiumExt_ExitFormFillEnvironment(this.form.handle);
      api.PDFiumExt_CloseFormFillInfo(this.form.info);
    }
    api.FPDF_CloseDocument(this.handle);
    api.free(this.#block);
  }

  viewports(): PageViewport[] {
    const length = this.pdfium.api.FPDF_GetPageCount(this.handle);
    return Array.from({ length }, (_, index) => this.viewport(index + 1));
  }

  /** Read without loading the page, which would parse all that is on it. A broken page still gets a size. */
  viewport(page: number): PageViewport {
    const media = this.#box(page, MEDIA_BOX) ?? LETTER;
    const crop = this.#box(page, CROP_BOX) ?? media;
    const shown: PdfBox = [
      Math.max(media[0], crop[0]),
      Math.min(media[1], crop[1]),
      Math.max(media[2], crop[2]),
      Math.min(media[3], crop[3]),
    ];
    const quarterTurns = this.pdfium.api.EPDF_GetPageRotationByIndex(this.handle, page - 1);
    return pageViewport(hasArea(shown) ? shown : media, quarterTurns);
  }

  withPage<Result>(page: number, use: (pageHandle: number) => Result): Result {
    const { api } = this.pdfium;
    return withPage(this.pdfium, this.handle, page, (handle) => {
      // Cropped to nothing, it would be drawn mirrored. It shows whole, as `viewport` says.
      if (!(api.FPDF_GetPageWidthF(handle) * api.FPDF_GetPageHeightF(handle) > 0)) {
        const [left, right, bottom, top] = this.#box(page, MEDIA_BOX) ?? LETTER;
        api.FPDFPage_SetCropBox(handle, left, bottom, right, top);
      }
      return use(handle);
    });
  }

  #box(page: number, kind: number): PdfBox | undefined {
    const { api, scratch } = this.pdfium;
    if (!api.EPDF_GetPageBoxByIndex(this.handle, page - 1, kind, scratch)) return undefined;
    const box = this.pdfium.scratchRect();
    return hasArea(box) ? box : undefined;
  }
}

export function withPage<Result>(
  { api }: Pdfium,
  documentHandle: number,
  page: number,
  use: (pageHandle: number) => Result,
): Result {
  const pageHandle = api.FPDF_LoadPage(documentHandle, page - 1);
  if (!pageHandle) throw new Refusal('page');
  try {
    return use(pageHandle);
  } finally {
    api.FPDF_ClosePage(pageHandle);
  }
}
