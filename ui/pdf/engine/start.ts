import { backgroundEngine, screenEngine } from './client.ts';
import { openPdfDocument } from './document.ts';
import { drawPage } from './page-canvas.ts';
import { SAMPLE_PDF } from './sample.ts';

/** After so many, the browser has optimised the code that draws. During a first lecture, that would take every processor. */
const DRAWINGS = 20;
/** The library's first thumbnails are drawn by then. */
const REHEARSE_AFTER_MS = 1000;

async function rehearse(): Promise<void> {
  const sample = await openPdfDocument(new TextEncoder().encode(SAMPLE_PDF));
  const canvas = await drawPage(sample, 1, { width: 1200, height: 600 }, {});
  canvas.release(); // it stays for the first lecture
  const request = { document: sample.file.id, page: 1, width: 1200 };
  const afterAllElse = { rank: () => Number.POSITIVE_INFINITY };
  for (let drawn = 0; drawn < DRAWINGS; drawn++)
    await backgroundEngine.run(sample.file, (thread) => thread.send('thumbnail', request), afterAllElse);
  sample.destroy();
}

/** Called with the program's start, so that neither the first lecture nor the first thumbnail waits for the engine. */
export async function startPdfEngine(): Promise<void> {
  try {
    await screenEngine.start();
    await backgroundEngine.start();
    await screenEngine.expectLecture();
    await new Promise((due) => setTimeout(due, REHEARSE_AFTER_MS));
    await rehearse();
  } catch (error) {
    console.error('Could not start the PDF engine:', error);
  }
}
