import * as z from 'zod/mini';
import { dataOf } from '#contracts/local-client';
import {
  type PageAnnotations,
  PdfHighlightSchema,
  StrokeSchema,
  TextBoxSchema,
} from '#core/schemas/annotations';
import { localClient } from './client.ts';

const saveChains = new Map<string, Promise<unknown>>();
const finalFlushes = new Set<{ documentId: string; flush: Promise<void> }>();

/** Writes a page's row alone, after the document's earlier saves. The study screen saves into the PDF instead. */
export function saveAnnotations(documentId: string, page: number, marks: PageAnnotations): Promise<void> {
  const write = async () => {
    const row = { document_id: documentId, page_no: page, ...marks };
    await dataOf(localClient.from('annotations').upsert(row, { onConflict: 'document_id,page_no' }));
  };
  const save = (saveChains.get(documentId) ?? Promise.resolve()).then(write, write);
  const forget = () => saveChains.get(documentId) === save && saveChains.delete(documentId);
  saveChains.set(documentId, save);
  save.then(forget, forget);
  return save;
}

/** Runs a document's last save; opening it again waits for that. */
export function flushAnnotationSaves(documentId: string, flush: () => Promise<void>): void {
  const running = { documentId, flush: flush() };
  const forget = () => finalFlushes.delete(running);
  finalFlushes.add(running);
  running.flush.then(forget, forget);
}

function runningSaves(documentId: string): Promise<unknown>[] {
  const flushes = [...finalFlushes].filter((one) => one.documentId === documentId).map(({ flush }) => flush);
  const chain = saveChains.get(documentId);
  return chain ? [...flushes, chain] : flushes;
}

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
