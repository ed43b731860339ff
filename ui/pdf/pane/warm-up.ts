import { readMarks } from '../../data/annotations.ts';
import { strokeShape } from '../marks/index.ts';

/** A full page of handwriting, after which the browser has compiled most of what it takes. */
const STROKES = 150;

const loop = Array.from({ length: 50 }, (_, step) => ({
  x: step / 4 + 3 * Math.sin(step / 2),
  y: 5 * Math.cos(step / 2.7),
  pressure: 0.5,
}));
const stroke = { id: '', color: '', size: 1.5, kind: 'ink', points: loop };
const page = { strokes: JSON.stringify([stroke]), texts: '[]', highlights: '[]' };

/** The first marks of a session would wait a tenth of a second for this. Stroke by stroke, and only in idle moments. */
export async function warmUpHandwriting(): Promise<void> {
  for (let done = 0; done < STROKES; done++) {
    await scheduler.postTask(() => readMarks(page).strokes.forEach(strokeShape), { priority: 'background' });
  }
}
