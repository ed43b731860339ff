// The script of the hidden page, in which the host has documents read: it never opens one itself.
import {
  type PackedRecord,
  type ParserCall,
  type ParserHandlers,
  packRecord,
  parserEntry,
  unpackRecord,
} from '#contracts/parser';
import { drawPdfPage, openPdf } from './pdf.ts';

const handlers: ParserHandlers = {
  openPdf,
  drawPdfPage,
  convertPresentation: async (request) =>
    (await import('./presentation/call.ts')).convertPresentation(request),
  layOutHangul: async (request) => (await import('./hangul/sheets.ts')).layOutHangul(request),
};

async function answer(call: ParserCall, packed: PackedRecord): Promise<PackedRecord> {
  const request = await unpackRecord(packed, takeBytes);
  return packRecord(await handlers[call](request as never), putBytes);
}

async function takeBytes(path: string): Promise<Uint8Array> {
  const response = await fetch(path, { cache: 'no-store' });
  if (!response.ok) throw new Error('The file did not reach the hidden page.');
  return new Uint8Array(await response.arrayBuffer());
}

/** As a blob, which the browser streams instead of copying it from process to process. */
const putBytes = (path: string, bytes: Uint8Array) =>
  fetch(path, { method: 'PUT', body: new Blob([bytes as Uint8Array<ArrayBuffer>]) });

Object.assign(window, { [parserEntry]: answer });
