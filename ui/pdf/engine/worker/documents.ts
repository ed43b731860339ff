import { FAILURES, type FetchedDocument } from '../protocol.ts';
import { download, type ReceivedFile } from './download.ts';
import { LoadedFile } from './loaded-file.ts';
import { type Pdfium, Refusal } from './pdfium.ts';

interface Entry {
  whole: Promise<LoadedFile>;
  /** While the file is still arriving: a small PDF with the sizes of all pages and the content of one. */
  opening?: { page: number; document: LoadedFile };
}

/** The page draws a document in the first frame after opening it, and in any case within this time. */
const DRAWN_BY_THEN_MS = 1000;

const entries = new Map<number, Entry>();

interface OfDocument {
  document: number;
  page?: number;
}

function entryOf({ document }: OfDocument): Entry {
  const entry = entries.get(document);
  if (!entry) throw new Refusal('closed');
  return entry;
}

export const wholeDocument = async (request: OfDocument): Promise<LoadedFile> => entryOf(request).whole;

/** For the page's picture, which needn't wait for the whole file. */
export async function documentToShow(request: OfDocument & { page: number }): Promise<LoadedFile> {
  const { whole, opening } = entryOf(request);
  return opening?.page === request.page ? opening.document : whole;
}

export function keepDocument(id: number, document: LoadedFile): void {
  entries.set(id, { whole: Promise.resolve(document) });
}

export function closeDocument(request: OfDocument): void {
  entryOf(request).whole.then(
    (document) => document.close(),
    () => {}, // there is nothing to close
  );
  entries.delete(request.document);
}

/** Ends as soon as `page` can be drawn. */
export async function fetchDocument(
  pdfium: Pdfium,
  { document: id, url, page }: OfDocument & { url: string },
): Promise<FetchedDocument> {
  const { headers, openingPage, whole } = await download(pdfium, page ? `${url}?page=${page}` : url);
  const open = ({ block, size }: ReceivedFile) => new LoadedFile(pdfium, block, size);
  if (!page || !openingPage) {
    const { block, size } = await whole;
    // A stored PDF was checked when it came.
    const isStored = page !== undefined;
    const document = isStored ? open({ block, size }) : await LoadedFile.checked(pdfium, block, size);
    keepDocument(id, document);
    return { headers, viewports: document.viewports() };
  }
  const document = open(openingPage);
  const entry: Entry = {
    opening: { page, document },
    // An ordinary error and no refusal, so that this worker is replaced and the next one asks the host again.
    whole: whole.then(open, () => Promise.reject(new Error(FAILURES.fetch))),
  };
  entries.set(id, entry);
  const endOpening = () => {
    const { opening } = entry;
    entry.opening = undefined;
    setTimeout(() => opening?.document.close(), DRAWN_BY_THEN_MS);
  };
  entry.whole.then(endOpening, endOpening);
  return { headers, viewports: document.viewports() };
}
