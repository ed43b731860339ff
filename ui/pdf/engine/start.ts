import { backgroundEngine, screenEngine } from './client.ts';
import { openPdfDocument, type PdfDocument } from './document.ts';
import { SAMPLE_PDF } from './sample.ts';

/** After so many, the browser has optimised the code that draws. During a first lecture, that would take every processor. */
const DRAWINGS = 20;

export const openSamplePdf = (): Promise<PdfDocument> =>
  openPdfDocument(new TextEncoder().encode(SAMPLE_PDF));

/** Called with the program's start, so that neither the first lecture nor the first thumbnail waits for the engine. */
export async function startPdfEngine(): Promise<void> {
  try {
    await screenEngine.start();
    await backgroundEngine.start();
  } catch (error) {
    console.error('Could not start the PDF engine:', error);
  }
}

/** Does ahead what a first lecture would wait for, until `signal` aborts. */
export async function practiceDrawing(signal: AbortSignal): Promise<void> {
  await screenEngine.expectLecture();
  const sample = await openSamplePdf();
  const request = { document: sample.file.id, page: 1, width: 1200 };
  const afterAllElse = { rank: () => Number.POSITIVE_INFINITY };
  for (let drawn = 0; drawn < DRAWINGS && !signal.aborted; drawn++)
    await backgroundEngine.run(sample.file, (thread) => thread.send('thumbnail', request), afterAllElse);
  sample.destroy();
}
