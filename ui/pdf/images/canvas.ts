/** Throws `failure` when the browser has no memory left for the canvas. */
export function createPaper(width: number, height: number, failure: string) {
  const paper = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!paper) throw new Error(failure);
  return paper;
}
