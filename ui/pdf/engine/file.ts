import type { PageViewport } from './geometry.ts';
import { FAILURES } from './protocol.ts';
import type { EngineThread } from './thread.ts';

const PIECE_BYTES = 2 ** 21;

/** A PDF's bytes, kept so that any worker can open them: the second one, or one that replaces a crashed one. */
interface PdfContent {
  /** Where they came with the file. */
  viewports?: PageViewport[];
  read(): Promise<Uint8Array>;
  openIn(thread: EngineThread, document: number): Promise<void>;
}

/** Through one small buffer that goes back and forth: a whole copy would stop the page and double the memory. */
async function copyInto(thread: EngineThread, document: number, bytes: Uint8Array): Promise<void> {
  const size = bytes.length;
  let buffer = new ArrayBuffer(Math.min(size, PIECE_BYTES));
  let offset = 0;
  do {
    const piece = new Uint8Array(buffer, 0, Math.min(PIECE_BYTES, size - offset));
    piece.set(bytes.subarray(offset, offset + piece.length));
    ({ buffer } = await thread.send('open', { document, size, offset, piece }, [buffer]));
    offset += PIECE_BYTES;
  } while (offset < size);
}

export const contentOf = (bytes: Uint8Array): PdfContent => ({
  read: async () => bytes,
  openIn: (thread, document) => copyInto(thread, document, bytes),
});

/** The first worker fetches it straight into its engine. The page takes a copy only when another needs one. */
export class RemoteContent implements PdfContent {
  /** Of the host's answer. */
  headers: Record<string, string> = {};
  viewports?: PageViewport[];
  readonly #url: string;
  readonly #page?: number;
  #holder: { thread: EngineThread; document: number } | undefined;
  #bytes: Promise<Uint8Array> | undefined;

  /** With `page`, it is a stored PDF, of which that page can be drawn before the whole file has arrived. */
  constructor(url: string, page?: number) {
    this.#url = url;
    this.#page = page;
  }

  read(): Promise<Uint8Array> {
    this.#bytes ??= this.#copy().catch((error) => {
      this.#bytes = undefined;
      throw error;
    });
    return this.#bytes;
  }

  async openIn(thread: EngineThread, document: number): Promise<void> {
    // Not through `read`, which would keep them in the page too.
    if (this.#holder) return copyInto(thread, document, await (this.#bytes ?? this.#copy()));
    const { headers, viewports } = await thread.send('fetch', { document, url: this.#url, page: this.#page });
    this.headers = headers;
    this.viewports = viewports;
    this.#holder = { thread, document };
    thread.holdsOnlyCopy = true;
  }

  /**
   * Takes the bytes from the worker. Only if that has crashed does the host send them again, since the stored file
   * may have changed.
   */
  async #copy(): Promise<Uint8Array> {
    const { thread, document = 0 } = this.#holder ?? {};
    const held = await thread?.send('bytes', { document }).catch(() => undefined);
    if (held) return held;
    const response = await fetch(this.#url);
    if (response.status !== 200) throw new Error(FAILURES.fetch);
    return new Uint8Array(await response.arrayBuffer());
  }
}

let lastFileId = 0;

/** Open in the workers that have needed it, until it is closed. */
export class PdfFile {
  readonly id = ++lastFileId;
  readonly content: PdfContent;
  readonly #life = new AbortController();

  constructor(content: PdfContent) {
    this.content = content;
  }

  get closed(): AbortSignal {
    return this.#life.signal;
  }

  async openIn(thread: EngineThread): Promise<void> {
    await this.content.openIn(thread, this.id);
    const close = () => thread.tell('close', { document: this.id });
    if (this.closed.aborted) close();
    else this.closed.addEventListener('abort', close);
  }

  close(): void {
    this.#life.abort(new Error(FAILURES.closed));
  }
}
