import { OpenDocument } from './open-document.ts';
import { withPagePixels } from './page-pixels.ts';
import { readTextLayer } from './page-text.ts';
import type { Pdfium } from './pdfium.ts';

/** Memory is slow at its first touch; this much is enough for a usual lecture and its page. */
const WARM_BYTES = 24_000_000;

const DRAWING =
  'BT /F 20 Tf 9 9 Td (Warm up) Tj ET 9 9 m 50 80 99 9 200 90 c S ' +
  'q 50 0 0 50 99 30 cm BI /W 2 /H 2 /CS /RGB /BPC 8 /F /AHx ID ff0000ff0000ff0000ff0000> EI Q';

const SAMPLE = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R
  /Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>> endobj
4 0 obj <</Length ${DRAWING.length}>> stream
${DRAWING}
endstream endobj
trailer <</Root 1 0 R>>`;

/** Draws text, a curve and a picture once, so that their code is compiled before a lecture waits for it. */
export function warmUp(pdfium: Pdfium): void {
  const room = pdfium.allocate(SAMPLE.length);
  pdfium.write(room, new TextEncoder().encode(SAMPLE));
  const sample = new OpenDocument(pdfium, room, SAMPLE.length);
  withPagePixels(sample, { page: 1, width: 1200, height: 600 }, () => {});
  readTextLayer(sample, 1);
  sample.close();
}

export function warmMemory(pdfium: Pdfium): void {
  const room = pdfium.allocate(WARM_BYTES);
  pdfium.bytes(room, WARM_BYTES).fill(0);
  pdfium.api.free(room);
}
