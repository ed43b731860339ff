import { type FetchedFile, MAX_DOCUMENT_BYTES } from '../protocol.ts';

/** Straight into one buffer: `arrayBuffer()` would gather the file first and then copy it. */
export async function download(url: string): Promise<FetchedFile> {
  const { status, headers, body } = await fetch(url);
  const size = Number(headers.get('content-length'));
  if (status !== 200 || !body || !size || size > MAX_DOCUMENT_BYTES) {
    await body?.cancel();
    throw new Error('There is no file to open.');
  }
  const reader = body.getReader({ mode: 'byob' });
  let buffer = new ArrayBuffer(size);
  for (let filled = 0; filled < size; ) {
    const { done, value } = await reader.read(new Uint8Array(buffer, filled));
    if (done) throw new Error('The file was cut off.');
    buffer = value.buffer;
    filled += value.length;
  }
  return { bytes: new Uint8Array(buffer), headers: Object.fromEntries(headers) };
}
