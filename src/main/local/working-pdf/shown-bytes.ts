import { open } from 'node:fs/promises';
import { Failure } from '#contracts/failures';
import { identityOfOpen } from './stored-file.ts';
import type { ShownParts } from './worker/index.ts';

const PIECE_BYTES = 2 ** 20;

/**
 * Read from the disk as they are sent. A file that is written to meanwhile breaks off before its last piece. Our own
 * saves don't write to it: they put another in its place, and this one is still sent to its end.
 */
export async function* shownBytes(
  path: string,
  { openingPage, identity, length, tail }: ShownParts,
): AsyncGenerator<Uint8Array> {
  // First, since a save may follow as soon as the opening page is shown.
  const file = await open(path);
  try {
    if (openingPage) yield openingPage;
    for (let position = 0; position < length; position += PIECE_BYTES) {
      const piece = Buffer.allocUnsafeSlow(Math.min(PIECE_BYTES, length - position));
      const { bytesRead } = await file.read(piece, { position });
      if (bytesRead < piece.length || (await identityOfOpen(file)) !== identity)
        throw new Failure('pdfStillChanging');
      yield piece;
    }
    if (tail.length) yield tail;
  } finally {
    await file.close();
  }
}
