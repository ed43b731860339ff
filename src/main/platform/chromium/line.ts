import { type Frame, type Receipt, readFrames, type ToHost, type ToPage, toFrames } from './wire.ts';

/** The code with which the host closes a socket for good. After any other end, the page opens the next. */
export const endedForGood = 1000;

/** One receipt speaks for all messages of this many milliseconds. */
const receiptDelay = 50;

/**
 * One end of the conversation between the host and a document. It outlives its sockets, which the browser
 * closes whenever the machine sleeps: every message arrives once, and in order.
 */
export class Line<Sent extends ToHost | ToPage, Heard extends ToHost | ToPage> {
  readonly #hear: (message: Heard) => void;
  /** What the other end isn't known to have, the oldest first. */
  readonly #unconfirmed: Frame[][] = [];
  #confirmed = 0;
  #heard = 0;
  #socket: { write(frame: Frame): void; isInStep: boolean } | undefined;
  #owesReceipt = false;

  constructor(hear: (message: Heard) => void) {
    this.#hear = hear;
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
    return readFrames<Heard | Receipt>((message) => {
      if (this.#socket !== socket) return; // it comes again, over the newer one
      if (message.kind !== 'receipt') return this.#take(message);
      this.#unconfirmed.splice(0, message.heard - this.#confirmed);
      this.#confirmed = message.heard;
      if (!socket.isInStep) this.#write(this.#unconfirmed.flat());
      socket.isInStep = true;
    });
  }

  detach(): void {
    this.#socket = undefined;
  }

  #take(message: Heard): void {
    this.#heard++;
    if (!this.#owesReceipt) setTimeout(() => this.#sendReceipt(), receiptDelay);
    this.#owesReceipt = true;
    this.#hear(message);
  }

  #sendReceipt(): void {
    this.#owesReceipt = false;
    this.#write(toFrames({ kind: 'receipt', heard: this.#heard }));
  }

  #write(frames: Frame[]): void {
    for (const frame of frames) this.#socket?.write(frame);
  }
}
