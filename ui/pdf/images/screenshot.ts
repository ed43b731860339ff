import type { PageAnnotations } from '#core/schemas/annotations';
import type { PdfDocument } from '../engine/index.ts';
import { boundsOf, clamp, type Point, type Rect, type Size } from '../marks/index.ts';
import { renderAnnotatedPage } from './annotated-page.ts';

const LONGEST_EDGE = 1600;

export interface ScreenshotCapture {
  id: string;
  page: number;
  /** A JPEG of `width` by `height` pixels. */
  dataUrl: string;
  width: number;
  height: number;
}

/** The part of the page between two corners, or null when it is too thin to be meant. */
export function normalizeCaptureRegion(a: Point, b: Point, page: Size, minimum = 8): Rect | null {
  const onPage = ({ x, y }: Point) => ({ x: clamp(x, 0, page.width), y: clamp(y, 0, page.height) });
  const region = boundsOf([onPage(a), onPage(b)]);
  return Math.min(region.width, region.height) < minimum ? null : region;
}

const captureScale = ({ width, height }: Rect) => clamp(LONGEST_EDGE / Math.max(width, height), 0.1, 2.5);

export async function captureRegionScreenshot(
  doc: PdfDocument,
  page: number,
  marks: PageAnnotations,
  region: Rect,
): Promise<ScreenshotCapture> {
  const picture = await renderAnnotatedPage(doc, page, marks, captureScale(region));
  const scale = picture.width / doc.viewport(page).width;
  const [left, top] = [Math.floor(region.x * scale), Math.floor(region.y * scale)];
  const width = clamp(Math.round(region.width * scale), 1, picture.width - left);
  const height = clamp(Math.round(region.height * scale), 1, picture.height - top);

  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const paper = canvas.getContext('2d');
  if (!paper) throw new Error('Could not prepare the screenshot canvas');
  paper.drawImage(picture, -left, -top);
  return { id: crypto.randomUUID(), page, dataUrl: canvas.toDataURL('image/jpeg', 0.88), width, height };
}
