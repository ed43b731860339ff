// The script of the hidden page, in which the host has documents read: it never opens one itself.
import { toPlain } from '#contracts/failures';
import {
  type PackedRecord,
  type ParserCall,
  type ParserHandlers,
  type ParserReply,
  packRecord,
  parserEntry,
  readBytes,
  unpackRecord,
} from '#contracts/parser';
import { release } from '#shared/release';
import { copyPdfPages, drawPdfPage, openPdf, readPdfLabels, readPdfText } from './pdf.ts';

const handlers: ParserHandlers = {
  openPdf,
  readPdfText,
  readPdfLabels,
  drawPdfPage,
  copyPdfPages,
  convertPresentation: async (request) =>
    (await import('./presentation/call.ts')).convertPresentation(request),
  layOutHangul: async (request) => (await import('./hangul/sheets.ts')).layOutHangul(request),
};

async function answer(call: ParserCall, packed: PackedRecord): Promise<ParserReply> {
  try {
    const request = await unpackRecord(packed, takeBytes);
    return await packRecord(await handlers[call](request as never), putBytes);
  } catch (error) {
    return { failure: toPlain(error) };
  }
}

async function takeBytes(path: string): Promise<Uint8Array> {
  const response = await fetch(path, { cache: 'no-store' });
  if (!response.ok) throw new Error('The file did not reach the hidden page.');
  return readBytes(response);
}

/** As a blob, which the browser streams instead of copying it from process to process. */
function putBytes(path: string, bytes: Uint8Array): Promise<Response> {
  const body = new Blob([bytes as Uint8Array<ArrayBuffer>]);
  release(bytes);
  return fetch(path, { method: 'PUT', body });
}

Object.assign(window, { [parserEntry]: answer });
