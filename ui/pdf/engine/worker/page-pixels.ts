import { isBitmapSize, type PageSize } from '../geometry.ts';
import type { LoadedFile } from './loaded-file.ts';
import { Refusal } from './pdfium.ts';

const WITH_ALPHA = 4;
const WHITE = 0xffffffff;
const WITH_ANNOTATIONS = 1;
const RED_FIRST = 16;
const FLAGS = WITH_ANNOTATIONS | RED_FIRST;

/** Draws the page and lends its pixels where they lie, in the engine's memory: a copy costs as much as drawing. */
export function withPagePixels<Result>(
  document: LoadedFile,
  { page, width, height }: PageSize & { page: number },
  use: (pixels: ImageData) => Result,
): Result {
  if (!isBitmapSize({ width, height })) throw new Refusal('bitmapSize');
  const { pdfium, form } = document;
  const { api } = pdfium;
  const bitmap = api.FPDFBitmap_CreateEx(width, height, WITH_ALPHA, 0, 0);
  if (!bitmap) throw new Refusal('allocation');
  try {
    api.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, WHITE);
    document.withPage(page, (handle) => {
      api.FPDF_RenderPageBitmap(bitmap, handle, 0, 0, width, height, 0, FLAGS);
      if (!form) return;
      api.FORM_OnAfterLoadPage(handle, form.handle);
      api.FPDF_FFLDraw(form.handle, bitmap, handle, 0, 0, width, height, 0, FLAGS);
      api.FORM_OnBeforeClosePage(handle, form.handle);
    });
    const buffer = api.FPDFBitmap_GetBuffer(bitmap);
    if (!buffer || api.FPDFBitmap_GetStride(bitmap) !== width * 4) throw new Refusal('bitmap');
    return use(new ImageData(pdfium.bytes(buffer, width * height * 4), width, height));
  } finally {
    api.FPDFBitmap_Destroy(bitmap);
  }
}
