import { SAMPLE_PDF } from '#shared/sample-pdf';
import { LoadedFile } from './loaded-file.ts';
import { withPagePixels } from './page-pixels.ts';
import { readTextLayer } from './page-text.ts';
import type { Pdfium } from './pdfium.ts';

/** Memory is slow at its first touch; this much is enough for a usual lecture and its page. */
const WARM_BYTES = 24_000_000;

/** Draws and reads the sample once, so that the code for it is compiled before a lecture waits for it. */
export function warmCode(pdfium: Pdfium): void {
  const room = pdfium.allocate(SAMPLE_PDF.length);
  pdfium.write(room, new TextEncoder().encode(SAMPLE_PDF));
  const sample = new LoadedFile(pdfium, room, SAMPLE_PDF.length);
  withPagePixels(sample, { page: 1, width: 1200, height: 600 }, () => {});
  readTextLayer(sample, 1);
  sample.close();
}

export function warmMemory(pdfium: Pdfium): void {
  const room = pdfium.allocate(WARM_BYTES);
  pdfium.bytes(room, WARM_BYTES).fill(0);
  pdfium.api.free(room);
}
