import { randomUUID } from 'node:crypto';
import { fromPlain } from '#contracts/failures';
import {
  type ConversionProgress,
  type ParserAnswer,
  type ParserCall,
  type ParserReply,
  type ParserRequest,
  packRecord,
  parserBytesPath,
  parserEntry,
  parserProgressPath,
  readBytes,
  unpackRecord,
} from '#contracts/parser';
import { abortable } from '#shared/abortable';
import { bytesResponse, notFound, serveAsset } from '../../assets.ts';
import { appOrigin, type Desktop, type HiddenPage, type Serve } from '../../platform/port.ts';

const url = `${appOrigin}/drelo-parser.html`;
export const LIMIT_MS = 180_000;

export interface ParserPage extends Pick<HiddenPage, 'print'> {
  call<Call extends ParserCall>(call: Call, request: ParserRequest<Call>): Promise<ParserAnswer<Call>>;
  /** Returns the address at which the page can fetch these bytes, once. Those of a file are read only then. */
  offer(bytes: Uint8Array | Blob): string;
}

export type OnConversionProgress = (progress: ConversionProgress) => void;

/**
 * Gives `work` a fresh hidden page, and removes it whatever happens. When the time is up or the signal
 * aborts, this fails at once, even if the page hangs, and so does the call that `work` is waiting for.
 */
export type WithParser = <Result>(
  limits: { signal: AbortSignal; limitMs?: number; onProgress?: OnConversionProgress | undefined },
  work: (parser: ParserPage) => Promise<Result>,
) => Promise<Result>;

export function parserPages(assetRoot: string, desktop: Pick<Desktop, 'withHiddenPage'>): WithParser {
  return ({ signal, limitMs = LIMIT_MS, onProgress }, work) => {
    const waiting = new WaitingBytes();
    const serve: Serve = async (request) => {
      if (request.url.startsWith(appOrigin + parserBytesPath)) return waiting.serve(request);
      if (request.url !== appOrigin + parserProgressPath) return serveAsset(request, assetRoot);
      onProgress?.((await request.json()) as ConversionProgress);
      return new Response(null, { status: 204 });
    };
    const removed = new AbortController();
    return desktop
      .withHiddenPage({ url, serve, limitMs, signal }, (page) =>
        work(parserOf(page, waiting, removed.signal)),
      )
      .finally(() => removed.abort(signal.reason));
  };
}

function parserOf(page: HiddenPage, waiting: WaitingBytes, removed: AbortSignal): ParserPage {
  const whileThere = <Result>(answer: Promise<Result>) => abortable(answer, removed);
  return {
    print: (options) => whileThere(page.print(options)),
    offer: waiting.offer,
    async call<Call extends ParserCall>(call: Call, request: ParserRequest<Call>) {
      const packed = await packRecord(request, waiting.offer);
      const script = `${parserEntry}(...${JSON.stringify([call, packed])})`;
      const reply = (await whileThere(page.evaluate(script))) as ParserReply;
      if ('failure' in reply) throw fromPlain(reply.failure);
      return (await unpackRecord(reply, waiting.take)) as ParserAnswer<Call>;
    },
  };
}

/** Holds bytes until the host or the hidden page fetches them. Each can be fetched once. */
class WaitingBytes {
  readonly #offered = new Map<string, Uint8Array | Blob>();
  readonly #received = new Map<string, Uint8Array>();

  readonly offer = (bytes: Uint8Array | Blob): string => {
    const path = parserBytesPath + randomUUID();
    this.#offered.set(path, bytes);
    return path;
  };

  readonly take = (path: string): Uint8Array => {
    const bytes = this.#received.get(path);
    if (!bytes) throw new Error('The hidden page did not hand over its file.');
    this.#received.delete(path);
    return bytes;
  };

  async serve(request: Request): Promise<Response> {
    const { pathname } = new URL(request.url);
    if (request.method === 'PUT') {
      const [, start, size] = /(\d+)-\d+\/(\d+)/.exec(request.headers.get('content-range') ?? '') ?? [];
      const whole = this.#received.get(pathname) ?? new Uint8Array(Number(size));
      this.#received.set(pathname, whole);
      await readBytes(request, whole.subarray(Number(start)));
      return new Response(null, { status: 204 });
    }
    const bytes = this.#offered.get(pathname);
    this.#offered.delete(pathname);
    if (!bytes) return notFound();
    if (bytes instanceof Uint8Array) return bytesResponse(bytes);
    return new Response(bytes.stream(), { headers: { 'content-length': String(bytes.size) } });
  }
}
