/// <reference lib="es2024.arraybuffer" />

/** For the page only: gives the memory of these bytes back now, not at some later collection, and leaves them empty. */
export function release({ buffer }: ArrayBufferView): void {
  if (buffer instanceof ArrayBuffer && !buffer.detached) buffer.transfer(0);
}
