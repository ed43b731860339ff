import { isPrintMark, markPoints } from '#shared/print-mark';
import type { LoadedFile } from './loaded-file.ts';
import type { Pdfium } from './pdfium.ts';

const PATH = 2;
/** What a program makes of a page that it puts on another one. */
const FORM = 5;
const MAX_DEPTH = 4;

function isMark(pdfium: Pdfium, path: number): boolean {
  const { api, scratch } = pdfium;
  if (api.FPDFPath_CountSegments(path) !== markPoints) return false;
  const points = Array.from({ length: markPoints }, (_, index) => {
    api.FPDFPathSegment_GetPoint(api.FPDFPath_GetPathSegment(path, index), scratch, scratch + 4);
    return [pdfium.scratchFloat(0), pdfium.scratchFloat(1)] as const;
  });
  return isPrintMark(
    points.map(([x]) => x),
    points.map(([, y]) => y),
  );
}

function isMarked(pdfium: Pdfium, count: number, objectAt: (index: number) => number, depth = 0): boolean {
  const { api } = pdfium;
  for (let index = 0; index < count; index++) {
    const object = objectAt(index);
    const type = api.FPDFPageObj_GetType(object);
    if (type === PATH && isMark(pdfium, object)) return true;
    if (type !== FORM || depth === MAX_DEPTH) continue;
    const inner = (at: number) => api.FPDFFormObj_GetObject(object, at);
    if (isMarked(pdfium, api.FPDFFormObj_CountObjects(object), inner, depth + 1)) return true;
  }
  return false;
}

/** Whether the file begins or ends with a page that Mivex has printed. */
export function isPrint(document: LoadedFile): boolean {
  const { pdfium } = document;
  const { api } = pdfium;
  const ends = new Set([1, api.FPDF_GetPageCount(document.handle)]);
  return [...ends].some((page) =>
    document.withPage(page, (handle) =>
      isMarked(pdfium, api.FPDFPage_CountObjects(handle), (index) => api.FPDFPage_GetObject(handle, index)),
    ),
  );
}
