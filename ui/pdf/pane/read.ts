// Gets a stored PDF into the engine, with the marks of the page that is shown first.
import { PDF_ROUTE, PDF_STATE_HEADER, type PdfReadResult, type PdfState } from '#contracts/pdf';
import type { DocumentAnnotations } from '#core/schemas/annotations';
import { loadPageAnnotations } from '../../data/annotations.ts';
import { workingPdf } from '../../data/working-pdf.ts';
import { fetchPdfDocument, openPdfDocument, type PdfDocument } from '../engine/index.ts';
import { outlineAhead } from '../images/index.ts';
import { lastPagePreference } from '../viewer/index.ts';

/** The workspace renders in far less. After that, the file may no longer be what was read. */
const KEPT_MS = 2000;
/** The page waits at most this long for its handwriting, so that both appear together. Most pages take less. */
const OUTLINING_MS = 25;

interface StoredPdf extends PdfState {
  doc: PdfDocument;
  annotations: DocumentAnnotations;
}

const firstPage = (id: string) => lastPagePreference.read(id, Number.POSITIVE_INFINITY);

async function loadFirstMarks(id: string) {
  const page = firstPage(id);
  const marks = await loadPageAnnotations(id, page);
  const annotations: DocumentAnnotations = new Map([[page, marks]]);
  return { annotations, outlined: outlineAhead(marks.strokes) };
}

/** Changes nothing, so nobody needs to learn how it ends. Returns nothing where only a read will do. */
export async function peek(id: string): Promise<StoredPdf | undefined> {
  const [file, marks] = await Promise.all([
    fetchPdfDocument(PDF_ROUTE + encodeURIComponent(id), firstPage(id)).catch(() => undefined),
    loadFirstMarks(id).catch(() => undefined),
  ]);
  const state = file?.headers[PDF_STATE_HEADER];
  if (!state || !marks) return void file?.doc.destroy();
  await Promise.race([marks.outlined, new Promise((resolve) => setTimeout(resolve, OUTLINING_MS))]);
  return { ...JSON.parse(state), doc: file.doc, annotations: marks.annotations };
}

async function read(id: string, onRead: (answer: PdfReadResult) => void): Promise<StoredPdf> {
  const answer = await workingPdf.read(id);
  onRead(answer);
  const { revision, markedPages, pagesToEmbed, bytes } = answer;
  const { annotations } = await loadFirstMarks(id);
  return { revision, markedPages, pagesToEmbed, annotations, doc: await openPdfDocument(bytes) };
}

let ahead: { id: string; pdf: ReturnType<typeof peek>; timer: number } | undefined;

/** What was read ahead serves the next opening, and only if that is of the same document. */
function takeReadAhead(id?: string) {
  if (!ahead) return undefined;
  const taken = ahead;
  ahead = undefined;
  clearTimeout(taken.timer);
  if (taken.id === id) return taken.pdf;
  taken.pdf.then((pdf) => pdf?.doc.destroy());
  return undefined;
}

/** Only for a document to which nobody is writing. */
export function readAhead(id: string): void {
  if (ahead?.id === id) return;
  takeReadAhead();
  ahead = { id, pdf: peek(id), timer: window.setTimeout(() => takeReadAhead(), KEPT_MS) };
}

/** `onRead` is called when a read has changed what is stored, such as for another program's version. */
export async function readStoredPdf(id: string, onRead: (answer: PdfReadResult) => void): Promise<StoredPdf> {
  return (await (takeReadAhead(id) ?? peek(id))) ?? read(id, onRead);
}
