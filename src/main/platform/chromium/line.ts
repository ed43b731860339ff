import { type Frame, type Receipt, readFrames, type ToHost, type ToPage, toFrames } from './wire.ts';

/** The codes with which the host closes a socket for good. After any other end, the page opens the next. */
export const programEnded = 1000;
export const openElsewhere = 4000;

/** One receipt speaks for all messages of this many milliseconds. */
const receiptDelay = 50;

/**
 * One end of the conversation between the host and a document. It outlives its sockets, which the browser
 * closes whenever the machine sleeps: every message arrives once, and in order.
 */
export class Line<Sent extends ToHost | ToPage, Received extends ToHost | ToPage> {
  readonly #onMessage: (message: Received) => void;
  /** What the other end isn't known to have, the oldest first. */
  readonly #unconfirmed: Frame[][] = [];
  #confirmed = 0;
  #received = 0;
  #socket: { write(frame: Frame): void; isInStep: boolean } | undefined;
  #owesReceipt = false;

  constructor(onMessage: (message: Received) => void) {
    this.#onMessage = onMessage;
  }

  send(message: Sent): void {
    const frames = toFrames(message);
    this.#unconfirmed.push(frames);
    if (this.#socket?.isInStep) this.#write(frames);
  }

  /**
   * Goes on over a new socket, and returns the reader of its frames. Both ends begin with a receipt, which
   * tells the other where to take up.
   */
  attach(write: (frame: Frame) => void): (frame: Frame) => void {
    const socket = { write, isInStep: false };
    this.#socket = socket;
    this.#sendReceipt();
    return readFrames<Received | Receipt>((message) => {
      if (this.#socket !== socket) return; // it comes again, over the newer one
      if (message.kind !== 'receipt') return this.#take(message);
      this.#unconfirmed.splice(0, message.received - this.#confirmed);
      this.#confirmed = message.received;
      if (!socket.isInStep) this.#write(this.#unconfirmed.flat());
      socket.isInStep = true;
    });
  }

  detach(): void {
    this.#socket = undefined;
  }

  #take(message: Received): void {
    this.#received++;
    if (!this.#owesReceipt) setTimeout(() => this.#sendReceipt(), receiptDelay);
    this.#owesReceipt = true;
    this.#onMessage(message);
  }

  #sendReceipt(): void {
    this.#owesReceipt = false;
    this.#write(toFrames({ kind: 'receipt', received: this.#received }));
  }

  #write(frames: Frame[]): void {
    for (const frame of frames) this.#socket?.write(frame);
  }
}
