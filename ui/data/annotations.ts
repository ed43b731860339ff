import type * as z from 'zod/mini';
import type { StoredMarks } from '#contracts/pdf';
import {
  EMPTY_PAGE_ANNOTATIONS,
  type PageAnnotations,
  PdfHighlightSchema,
  StrokeSchema,
  TextBoxSchema,
} from '#core/schemas/annotations';
import { workingPdf } from './working-pdf.ts';

const finalFlushes = new Set<{ documentId: string; flush: Promise<void> }>();

/** Runs a document's last save; opening it again waits for that. */
export function flushAnnotationSaves(documentId: string, flush: () => Promise<void>): void {
  const running = { documentId, flush: flush() };
  const forget = () => finalFlushes.delete(running);
  finalFlushes.add(running);
  running.flush.then(forget, forget);
}

const runningSaves = (documentId: string) =>
  [...finalFlushes].filter((one) => one.documentId === documentId).map(({ flush }) => flush);

/** One damaged mark must not take the others along, since the next save stores what was loaded. */
function readable<Mark extends z.ZodMiniType>(mark: Mark, json = '[]') {
  const stored: unknown = JSON.parse(json);
  return Array.isArray(stored) ? stored.flatMap((one) => mark.safeParse(one).data ?? []) : [];
}

export const readMarks = (stored: StoredMarks | null): PageAnnotations => ({
  strokes: readable(StrokeSchema, stored?.strokes),
  texts: readable(TextBoxSchema, stored?.texts),
  highlights: readable(PdfHighlightSchema, stored?.highlights),
});

interface KnownMarks {
  key: string;
  stored: StoredMarks;
  marks: PageAnnotations;
}

const MOST_KNOWN = 12;
/** The latest last. A page to which the student comes back needs neither decoding nor outlining again. */
let known: KnownMarks[] = [];

function knownMarks(key: string, stored: StoredMarks): PageAnnotations {
  const isCurrent = (page: KnownMarks) =>
    page.stored.strokes === stored.strokes &&
    page.stored.texts === stored.texts &&
    page.stored.highlights === stored.highlights;
  const before = known.find((page) => page.key === key);
  const marks = before && isCurrent(before) ? before.marks : readMarks(stored);
  known = [...known.filter((page) => page !== before), { key, stored, marks }].slice(-MOST_KNOWN);
  return marks;
}

export async function annotationSavesEnded(documentId: string): Promise<void> {
  while (runningSaves(documentId).length) await Promise.all(runningSaves(documentId));
}

/** Page by page: a semester's handwriting in one lecture takes seconds to decode. */
export async function loadPageAnnotations(documentId: string, page: number): Promise<PageAnnotations> {
  const stored = await workingPdf.marks(documentId, page);
  return stored ? knownMarks(`${documentId}:${page}`, stored) : EMPTY_PAGE_ANNOTATIONS;
}
