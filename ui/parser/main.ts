// The script of the hidden page, in which the host has documents read: it never opens one itself.
import { toPlain } from '#contracts/failures';
import {
  type PackedRecord,
  type ParserCall,
  type ParserHandlers,
  type ParserReply,
  packRecord,
  parserBytesPath,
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
  readOfficeText: async (request) => (await import('./office-text.ts')).readOfficeText(request),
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

const PIECE_BYTES = 2 ** 22;

/** In pieces, because a request's body lies in the memory of three processes at once. */
async function putBytes(bytes: Uint8Array): Promise<string> {
  const path = parserBytesPath + crypto.randomUUID();
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    const body = bytes.subarray(start, start + PIECE_BYTES) as Uint8Array<ArrayBuffer>;
    const range = `bytes ${start}-${start + body.length - 1}/${bytes.length}`;
    await fetch(path, { method: 'PUT', headers: { 'content-range': range }, body });
  }
  release(bytes);
  return path;
}

Object.assign(window, { [parserEntry]: answer });
