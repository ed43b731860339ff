import type { Size } from '../marks/index.ts';

export function createPaper({ width, height }: Size) {
  const paper = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!paper) throw new Error('Could not prepare a canvas.');
  return paper;
}
