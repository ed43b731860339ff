import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { Failure } from '#contracts/failures';

const path = '/auth/callback';

/** Waits on the loopback address for the browser's return. It accepts one callback, and only with `state`. */
export class CallbackServer {
  readonly #server = createServer((request, response) => this.#receive(request, response));
  readonly #state: Buffer;
  #host = '';
  #detour: { path: string; target: string } | undefined;
  #accept: ((callback: URL) => void) | undefined;
  #browser: ServerResponse | undefined;

  constructor(state: string) {
    this.#state = Buffer.from(state);
  }

  /** Returns the accepted callback; its browser tab waits for `close`. */
  listen(onListening: (redirectUri: string) => Promise<void>): Promise<URL> {
    return new Promise((resolve, reject) => {
      this.#accept = resolve;
      this.#server.on('error', () => reject(new Failure('signInNotStarted')));
      this.#server.listen(0, '127.0.0.1', () => {
        if (!this.#accept) return this.#server.close();
        const address = this.#server.address();
        if (!address || typeof address === 'string') return reject(new Failure('signInNotStarted'));
        this.#host = `127.0.0.1:${address.port}`;
        onListening(`http://${this.#host}${path}`).catch(reject);
      });
    });
  }

  /** An address of this server that leads to `target` once, and tells nothing of it. */
  detourTo(target: string): string {
    this.#detour = { path: `/auth/start/${randomBytes(32).toString('base64url')}`, target };
    return `http://${this.#host}${this.#detour.path}`;
  }

  /** Tells the waiting browser tab, if there is one, how the sign-in ended. */
  close(status: number, text: string): void {
    this.#accept = undefined;
    this.#server.close();
    const closeConnections = () => this.#server.closeAllConnections();
    if (!this.#browser || this.#browser.closed) closeConnections();
    else answer(this.#browser.once('close', closeConnections), status, text);
  }

  #receive({ method, url = '', headers }: IncomingMessage, response: ServerResponse): void {
    const isOurs = method === 'GET' && headers.host === this.#host;
    if (isOurs && url === this.#detour?.path) {
      answer(response.setHeader('Location', this.#detour.target), 303, '');
      this.#detour = undefined;
      return;
    }
    if (!isOurs || url.split('?')[0] !== path) {
      answer(response, 404, 'Not found');
      return;
    }
    const callback = new URL(`http://${this.#host}${url}`);
    const state = Buffer.from(callback.searchParams.get('state') ?? '');
    if (!this.#accept || state.length !== this.#state.length || !timingSafeEqual(state, this.#state)) {
      answer(response, 400, 'Invalid sign-in request.');
      return;
    }
    this.#browser = response;
    this.#accept(callback);
    this.#accept = undefined;
  }
}

function answer(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8', 'Cache-Control': 'no-store' });
  response.end(text);
}
