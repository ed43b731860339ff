import { release } from '#shared/release';
import { withAnnotation } from './annotations.ts';
import { type LoadedFile, withPage } from './loaded-file.ts';
import { type Pdfium, Refusal } from './pdfium.ts';

const GO_TO = 1;
const FIT_PAGE = 2;

/** For each annotation of the page, the page of this document that it leads to; null where it isn't such a link. */
function linkTargets(source: LoadedFile, page: number): (number | null)[] {
  const { pdfium, handle } = source;
  const { api } = pdfium;
  if (api.EPDFPage_GetAnnotCountRaw(handle, page - 1) <= 0) return [];
  const targetOf = (annotation: number) => {
    const link = api.FPDFAnnot_GetLink(annotation);
    const action = link && api.FPDFLink_GetAction(link);
    if (!link || (action && api.FPDFAction_GetType(action) !== GO_TO)) return null;
    return api.FPDFDest_GetDestPageIndex(handle, api.FPDFLink_GetDest(handle, link)) + 1;
  };
  return source.withPage(page, (pageHandle) =>
    Array.from({ length: api.FPDFPage_GetAnnotCount(pageHandle) }, (_, index) =>
      withAnnotation(pdfium, pageHandle, index, targetOf),
    ),
  );
}

/** Copying cuts the links between pages. Those within the part are tied again, the others removed. */
function mendLinks(source: LoadedFile, part: number, pages: number[]): void {
  const { pdfium } = source;
  const { api } = pdfium;
  const inPart = (page: number) => pages.indexOf(page) + 1;
  const goTo = (page: number) =>
    withPage(pdfium, part, inPart(page), (target) =>
      api.EPDFAction_CreateGoTo(part, api.EPDFDest_CreateView(target, FIT_PAGE, 0, 0)),
    );
  for (const page of pages) {
    const links = [...linkTargets(source, page).entries()].filter(([, target]) => target !== null);
    if (links.length === 0) continue;
    withPage(pdfium, part, inPart(page), (copy) => {
      // From the end, so that a removal doesn't move those still to come.
      for (const [index, target] of links.reverse()) {
        if (target && pages.includes(target)) {
          withAnnotation(pdfium, copy, index, (link) => api.EPDFAnnot_SetAction(link, goTo(target)));
        } else {
          api.FPDFPage_RemoveAnnot(copy, index);
        }
      }
    });
  }
}

/** The engine's own writer would hold the file four times over, in memory that is never given back. */
function save(pdfium: Pdfium, document: number): Uint8Array<ArrayBuffer> {
  const pieces: Uint8ClampedArray[] = [];
  const write = pdfium.callback('iiii', (_self, data, size) => pieces.push(pdfium.bytes(data, size).slice()));
  // FPDF_FILEWRITE: its version, and the function.
  pdfium.write(pdfium.scratch, new Uint8Array(Uint32Array.of(1, write).buffer));
  const isSaved = pdfium.api.FPDF_SaveAsCopy(document, pdfium.scratch, 0);
  pdfium.dropCallback(write);
  if (!isSaved) throw new Refusal('split');

  const bytes = new Uint8Array(pieces.reduce((size, { length }) => size + length, 0));
  let size = 0;
  for (const piece of pieces) {
    bytes.set(piece, size);
    size += piece.length;
    release(piece);
  }
  return bytes;
}

/** A PDF of its own with these pages and only what they need. */
export function extractPages(source: LoadedFile, pages: number[]): Uint8Array<ArrayBuffer> {
  const { pdfium } = source;
  const { api } = pdfium;
  const list = new TextEncoder().encode(`${pages.join(',')}\0`);
  const listAddress = pdfium.allocate(list.length);
  const part = api.FPDF_CreateNewDocument();
  try {
    pdfium.write(listAddress, list);
    if (!api.FPDF_ImportPages(part, source.handle, listAddress, 0)) throw new Refusal('split');
    mendLinks(source, part, pages);
    return save(pdfium, part);
  } finally {
    api.FPDF_CloseDocument(part);
    api.free(listAddress);
    source.reopen();
  }
}
