import * as z from 'zod/mini';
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

const listOrNone = <Mark extends z.ZodMiniType>(mark: Mark, stored: unknown) =>
  z.array(mark).safeParse(stored).data ?? [];

export async function loadAnnotations(documentId: string): Promise<Map<number, PageAnnotations>> {
  while (runningSaves(documentId).length) await Promise.all(runningSaves(documentId));
  const rows = await dataOf(
    localClient
      .from('annotations')
      .select('page_no, strokes, texts, highlights')
      .eq('document_id', documentId),
  );
  return new Map(
    rows.map((row) => [
      row.page_no,
      {
        strokes: listOrNone(StrokeSchema, row.strokes),
        texts: listOrNone(TextBoxSchema, row.texts),
        highlights: listOrNone(PdfHighlightSchema, row.highlights),
      },
    ]),
  );
}
