import type * as z from 'zod/mini';
import { dataOf } from '#contracts/local-client';
import {
  type PageAnnotations,
  PdfHighlightSchema,
  StrokeSchema,
  TextBoxSchema,
} from '#core/schemas/annotations';
import { localClient } from './client.ts';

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
const readable = <Mark extends z.ZodMiniType>(mark: Mark, stored: unknown) =>
  Array.isArray(stored) ? stored.flatMap((one) => mark.safeParse(one).data ?? []) : [];

export async function annotationSavesEnded(documentId: string): Promise<void> {
  while (runningSaves(documentId).length) await Promise.all(runningSaves(documentId));
}

/** Page by page: a semester's handwriting in one lecture takes seconds to decode. */
export async function loadPageAnnotations(documentId: string, page: number): Promise<PageAnnotations> {
  const row = await dataOf(
    localClient
      .from('annotations')
      .select('strokes, texts, highlights')
      .eq('document_id', documentId)
      .eq('page_no', page)
      .maybeSingle(),
  );
  return {
    strokes: readable(StrokeSchema, row?.strokes),
    texts: readable(TextBoxSchema, row?.texts),
    highlights: readable(PdfHighlightSchema, row?.highlights),
  };
}
