import { open } from 'node:fs/promises';
import { Failure } from '#contracts/failures';
import { identityOf } from './stored-file.ts';
import type { ShownParts } from './worker/index.ts';

const PIECE_BYTES = 2 ** 20;

/** Read from the disk as they are sent. A file that changes meanwhile breaks off before its last piece. */
export async function* shownBytes(
  path: string,
  { openingPage, identity, length, tail }: ShownParts,
): AsyncGenerator<Uint8Array> {
  if (openingPage) yield openingPage;
  const file = await open(path);
  try {
    for (let position = 0; position < length; position += PIECE_BYTES) {
      const piece = Buffer.allocUnsafeSlow(Math.min(PIECE_BYTES, length - position));
      const { bytesRead } = await file.read(piece, { position });
      if (bytesRead < piece.length || identityOf(path) !== identity) throw new Failure('pdfStillChanging');
      yield piece;
    }
    if (tail.length) yield tail;
  } finally {
    await file.close();
  }
}
