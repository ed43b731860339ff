import type { PageRange } from '../protocol.ts';
import { type OpenDocument, withPage } from './open-document.ts';
import { type Pdfium, Refusal } from './pdfium.ts';

const GO_TO = 1;
const FIT_PAGE = 2;

function withAnnotation<Result>(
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

/** For each annotation of the page, the page of this document that it leads to; null where it isn't such a link. */
function linkTargets(source: OpenDocument, page: number): (number | null)[] {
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
function mendLinks(source: OpenDocument, part: number, { firstPage, lastPage }: PageRange): void {
  const { pdfium } = source;
  const { api } = pdfium;
  const inPart = (page: number) => page - firstPage + 1;
  const goTo = (page: number) =>
    withPage(pdfium, part, inPart(page), (target) =>
      api.EPDFAction_CreateGoTo(part, api.EPDFDest_CreateView(target, FIT_PAGE, 0, 0)),
    );
  for (let page = firstPage; page <= lastPage; page++) {
    const links = [...linkTargets(source, page).entries()].filter(([, target]) => target !== null);
    if (links.length === 0) continue;
    withPage(pdfium, part, inPart(page), (copy) => {
      // From the end, so that a removal doesn't move those still to come.
      for (const [index, target] of links.reverse()) {
        if (target && target >= firstPage && target <= lastPage) {
          withAnnotation(pdfium, copy, index, (link) => api.EPDFAnnot_SetAction(link, goTo(target)));
        } else {
          api.FPDFPage_RemoveAnnot(copy, index);
        }
      }
    });
  }
}

function save(pdfium: Pdfium, document: number): Uint8Array<ArrayBuffer> {
  const { api } = pdfium;
  const writer = api.PDFiumExt_OpenFileWriter();
  try {
    if (!api.PDFiumExt_SaveAsCopy(document, writer)) throw new Refusal('split');
    const size = api.PDFiumExt_GetFileWriterSize(writer);
    const block = pdfium.allocate(size);
    api.PDFiumExt_GetFileWriterData(writer, block, size);
    const bytes = new Uint8Array(pdfium.bytes(block, size));
    api.free(block);
    return bytes;
  } finally {
    api.PDFiumExt_CloseFileWriter(writer);
  }
}

/** A PDF of its own with these pages and only what they need. */
export function extractPages(source: OpenDocument, range: PageRange): Uint8Array<ArrayBuffer> {
  const { pdfium } = source;
  const { api, scratch } = pdfium;
  const part = api.FPDF_CreateNewDocument();
  try {
    pdfium.write(scratch, new TextEncoder().encode(`${range.firstPage}-${range.lastPage}\0`));
    if (!api.FPDF_ImportPages(part, source.handle, scratch, 0)) throw new Refusal('split');
    mendLinks(source, part, range);
    return save(pdfium, part);
  } finally {
    api.FPDF_CloseDocument(part);
  }
}
