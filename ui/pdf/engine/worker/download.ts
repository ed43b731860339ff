import { OPENING_PAGE_HEADER } from '#contracts/pdf';
import { NO_TABLE } from '#shared/pdf-search';
import { MAX_DOCUMENT_BYTES } from '../protocol.ts';
import { type Pdfium, Refusal } from './pdfium.ts';

const PIECE_BYTES = 2 ** 20;

/** Kept from file to file: memory is slow at its first touch. */
let piece = new ArrayBuffer(0);

/** A file in a block of the engine's memory, which is the receiver's. It has room for `NO_TABLE` behind the file. */
export interface ReceivedFile {
  block: number;
  size: number;
}

function refuse(): never {
  throw new Refusal('fetch');
}

async function receive(
  pdfium: Pdfium,
  reader: ReadableStreamBYOBReader,
  size: number,
): Promise<ReceivedFile> {
  const block = pdfium.allocate(size + NO_TABLE.length);
  for (let filled = 0; filled < size; ) {
    if (!piece.byteLength) piece = new ArrayBuffer(PIECE_BYTES); // also after a read that failed
    const room = new Uint8Array(piece, 0, Math.min(PIECE_BYTES, size - filled));
    const { value } = await reader.read(room).catch(() => ({ value: undefined }));
    if (!value?.length) {
      pdfium.api.free(block);
      refuse();
    }
    pdfium.write(block + filled, value);
    filled += value.length;
    piece = value.buffer;
  }
  return { block, size };
}

/** Ends with the small PDF that the answer may begin with, while the whole file is still arriving. */
export async function download(pdfium: Pdfium, url: string) {
  const { status, headers, body } = await fetch(url).catch(refuse);
  const openingSize = Number(headers.get(OPENING_PAGE_HEADER));
  const size = Number(headers.get('content-length')) - openingSize;
  if (status !== 200 || !body || size <= 0 || size > MAX_DOCUMENT_BYTES) {
    await body?.cancel();
    refuse();
  }
  const reader = body.getReader({ mode: 'byob' });
  const openingPage = openingSize ? await receive(pdfium, reader, openingSize) : undefined;
  return { headers: Object.fromEntries(headers), openingPage, whole: receive(pdfium, reader, size) };
}
