import { NO_TABLE } from '#shared/pdf-search';
import { MAX_DOCUMENT_BYTES } from '../protocol.ts';
import { type Pdfium, Refusal } from './pdfium.ts';

const PIECE_BYTES = 2 ** 20;

/** Kept from file to file: memory is slow at its first touch. */
let piece = new ArrayBuffer(0);

function refuse(): never {
  throw new Refusal('fetch');
}

/** Into a new block of the engine's memory, which is the caller's. It has room for `NO_TABLE` behind the file. */
export async function download(pdfium: Pdfium, url: string) {
  const { status, headers, body } = await fetch(url).catch(refuse);
  const size = Number(headers.get('content-length'));
  if (status !== 200 || !body || !size || size > MAX_DOCUMENT_BYTES) {
    await body?.cancel();
    refuse();
  }
  const block = pdfium.allocate(size + NO_TABLE.length);
  const reader = body.getReader({ mode: 'byob' });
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
  return { block, size, headers: Object.fromEntries(headers) };
}
