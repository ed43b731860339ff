import { lengthToOpen, NO_TABLE } from '#shared/pdf-search';
import { hasArea, type PageViewport, type PdfBox, pageViewport } from '../geometry.ts';
import { hasMisplacedObject } from './cross-references.ts';
import { type Pdfium, Refusal } from './pdfium.ts';

const EMPTY_PASSWORD = 0;
const PASSWORD_ERROR = 4;
const MEDIA_BOX = 0;
const CROP_BOX = 1;
const LETTER: PdfBox = [0, 612, 0, 792];

/** A file in the engine's memory. */
export class LoadedFile {
  readonly pdfium: Pdfium;
  handle = 0;
  /** What draws form fields; absent in a document without any. */
  form?: { info: number; handle: number };
  readonly #block: number;
  readonly #size: number;

  /** Takes over the block of the engine's memory that holds the file. */
  constructor(pdfium: Pdfium, block: number, size: number) {
    this.pdfium = pdfium;
    this.#block = block;
    this.#size = size;
    this.#load();
    if (!this.handle) {
      const failure = pdfium.api.FPDF_GetLastError() === PASSWORD_ERROR ? 'password' : 'open';
      pdfium.api.free(block);
      throw new Refusal(failure);
    }
  }

  /** For a stranger's file, whose table may be wrong. Its block has room for `NO_TABLE` behind it. */
  static async checked(pdfium: Pdfium, block: number, size: number): Promise<LoadedFile> {
    const { api, scratch, memory } = pdfium;
    if (!(await hasMisplacedObject(new Uint8Array(memory.buffer, block >>> 0, size))))
      return new LoadedFile(pdfium, block, size);
    pdfium.write(block + size, NO_TABLE);
    const open = (length: number) => api.FPDF_LoadMemDocument(block, length, EMPTY_PASSWORD);
    return new LoadedFile(pdfium, block, lengthToOpen(api, { size, scratch, open }));
  }

  copyOfFile(): Uint8Array<ArrayBuffer> {
    return new Uint8Array(this.pdfium.memory.buffer, this.#block >>> 0, this.#size).slice();
  }

  close(): void {
    this.#unload();
    this.pdfium.api.free(this.#block);
  }

  /** The engine keeps a copy of all that it has read of the file, pictures too. This lets go of them. */
  reopen(): void {
    this.#unload();
    this.#load();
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

  #load(): void {
    const { api } = this.pdfium;
    this.handle = api.FPDF_LoadMemDocument(this.#block, this.#size, EMPTY_PASSWORD);
    if (this.handle && api.FPDF_GetFormType(this.handle)) {
      const info = api.PDFiumExt_OpenFormFillInfo();
      this.form = { info, handle: api.PDFiumExt_InitFormFillEnvironment(this.handle, info) };
    }
  }

  #unload(): void {
    const { api } = this.pdfium;
    if (this.form) {
      api.PDFiumExt_ExitFormFillEnvironment(this.form.handle);
      api.PDFiumExt_CloseFormFillInfo(this.form.info);
    }
    this.form = undefined;
    api.FPDF_CloseDocument(this.handle);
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
