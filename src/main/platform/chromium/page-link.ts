import { EventEmitter, once } from 'node:events';
import type { WebSocket } from 'ws';
import { collectGarbage } from '../collect-garbage.ts';
import { Line, type openElsewhere, type programEnded } from './line.ts';
import type { ToHost, ToPage } from './wire.ts';

const largeUpload = 32 * 1024 ** 2;
/** The code with which a browser closes the socket of a document that it leaves. */
const goingAway = 1001;
/** A page tries again every second. */
const longestAbsence = 5000;

/** The host's end of the line to one document, over whichever socket that has opened last. */
export class PageLink {
  /** The secret with which the document opens each of its sockets. */
  readonly claim: string;
  readonly #line: Line<ToPage, ToHost>;
  readonly #events = new EventEmitter();
  #socket: WebSocket | undefined;
  #isOver = false;

  constructor(claim: string, onMessage: (message: ToHost) => void) {
    this.claim = claim;
    this.#line = new Line(onMessage);
  }

  get isConnected(): boolean {
    return this.#socket !== undefined;
  }

  /** False when the document is gone, or doesn't come back in time. */
  async isReachable(): Promise<boolean> {
    if (this.#isOver) return false;
    this.#socket?.ping(); // it may have broken unnoticed
    const signal = AbortSignal.timeout(longestAbsence);
    await once(this.#events, 'sign-of-life', { signal }).catch(() => {});
    return this.isConnected;
  }

  send(message: ToPage): void {
    if (!this.#isOver) this.#line.send(message);
  }

  connect(socket: WebSocket): void {
    this.#socket?.terminate();
    this.#socket = socket;
    const read = this.#line.attach((frame) => socket.send(frame, () => {})); // it may have broken by now
    let uploaded = 0;
    socket.on('message', (data: Buffer, isBytes) => {
      if (!isBytes && uploaded > largeUpload) setImmediate(collectGarbage);
      uploaded = isBytes ? uploaded + data.length : 0;
      try {
        read(isBytes ? data : data.toString());
      } catch (error) {
        console.error('A message of the page failed:', error);
      }
    });
    socket.on('pong', () => this.#events.emit('sign-of-life'));
    socket.on('error', () => {});
    socket.on('close', (code) => {
      if (this.#socket !== socket) return;
      this.#socket = undefined;
      this.#line.detach();
      this.#isOver ||= code === goingAway;
    });
    this.#events.emit('sign-of-life');
  }

  end(reason: typeof programEnded | typeof openElsewhere): void {
    this.#isOver = true;
    this.#socket?.close(reason);
    this.#socket?.terminate();
  }
}
