import { backgroundEngine, screenEngine } from './client.ts';

/** Called with the program's start, so that neither the first lecture nor the first thumbnail waits for the engine. */
export async function startPdfEngine(): Promise<void> {
  try {
    await screenEngine.start();
    await backgroundEngine.start();
  } catch (error) {
    console.error('Could not start the PDF engine:', error);
  }
}

export const warmPdfEngine = (): Promise<void> => screenEngine.warm();
