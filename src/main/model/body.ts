// A request may hold 45 MB of lecture. Written as one text, it would stop the host for over a second.
import { setImmediate as nextTurn } from 'node:timers/promises';

/** A multiple of three, so that the pieces of a file join up as base64. */
const PIECE_BYTES = 3 * 2 ** 17;

/** Bytes that stand in a body as a data URL. They are encoded only when the body is written. */
export class DataUrl {
  readonly #mediaType: string;
  readonly #bytes: Buffer;

  constructor(mediaType: string, { buffer, byteOffset, byteLength }: Uint8Array) {
    this.#mediaType = mediaType;
    this.#bytes = Buffer.from(buffer, byteOffset, byteLength);
  }

  *jsonPieces(): Generator<string> {
    yield `"data:${this.#mediaType};base64,`;
    for (let start = 0; start < this.#bytes.length; start += PIECE_BYTES)
      yield this.#bytes.toString('base64', start, start + PIECE_BYTES);
    yield '"';
  }
}

function* jsonPieces(value: unknown): Generator<string> {
  if (value instanceof DataUrl) return yield* value.jsonPieces();
  if (typeof value !== 'object' || value === null) return yield JSON.stringify(value);
  const isList = Array.isArray(value);
  const members = Object.entries(value).filter(([, member]) => member !== undefined);
  yield isList ? '[' : '{';
  for (const [index, [name, member]] of members.entries()) {
    yield (index ? ',' : '') + (isList ? '' : `${JSON.stringify(name)}:`);
    yield* jsonPieces(member);
  }
  yield isList ? ']' : '}';
}

/** A plain blob hands all its bytes to `fetch` in one turn. */
class PacedBlob extends Blob {
  readonly #pieces: Blob[];

  constructor(pieces: Blob[]) {
    super(pieces);
    this.#pieces = pieces;
  }

  override stream() {
    const waiting = [...this.#pieces];
    return new ReadableStream({
      async pull(sending) {
        const piece = waiting.shift();
        if (!piece) return sending.close();
        await nextTurn();
        sending.enqueue(new Uint8Array(await piece.arrayBuffer()));
      },
    });
  }
}

/** Plain data as JSON. Other work goes on between the pieces, and they are sent one by one. */
export async function jsonBody(value: object): Promise<Blob> {
  const written: Blob[] = [];
  let text = '';
  for (const piece of jsonPieces(value)) {
    text += piece;
    if (text.length < PIECE_BYTES) continue;
    written.push(new Blob([text]));
    text = '';
    await nextTurn();
  }
  return new PacedBlob([...written, new Blob([text])]);
}
