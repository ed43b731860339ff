import type * as z from 'zod/mini';
import type { StoredMarks } from '#contracts/pdf';
import {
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

export async function annotationSavesEnded(documentId: string): Promise<void> {
  while (runningSaves(documentId).length) await Promise.all(runningSaves(documentId));
}

/** Page by page: a semester's handwriting in one lecture takes seconds to decode. */
export const loadPageAnnotations = async (documentId: string, page: number): Promise<PageAnnotations> =>
  readMarks(await workingPdf.marks(documentId, page));
