import { OWN_STAMP_PREFIX } from '#contracts/pdf';
import type { LoadedFile } from './loaded-file.ts';
import type { Pdfium } from './pdfium.ts';

const HIDDEN = 2;

export function withAnnotation<Result>(
  { api }: Pdfium,
  page: number,
  index: number,
  use: (handle: number) => Result,
) {
  const annotation = api.FPDFPage_GetAnnot(page, index);
  try {
    return use(annotation);
  } finally {
    api.FPDFPage_CloseAnnot(annotation);
  }
}

/** Hides the stamps that hold the student's marks, in memory only. Other annotations stay. */
export function hideMarks(document: LoadedFile, page: number): void {
  const { pdfium } = document;
  const { api, scratch } = pdfium;
  pdfium.write(scratch, new TextEncoder().encode('NM\0'));
  const hideIfOwn = (annotation: number) => {
    const name = pdfium.readText((room, size) =>
      api.FPDFAnnot_GetStringValue(annotation, scratch, room, size),
    );
    if (name.startsWith(OWN_STAMP_PREFIX)) api.FPDFAnnot_SetFlags(annotation, HIDDEN);
  };
  document.withPage(page, (handle) => {
    const count = api.FPDFPage_GetAnnotCount(handle);
    for (let index = 0; index < count; index++) withAnnotation(pdfium, handle, index, hideIfOwn);
  });
}
