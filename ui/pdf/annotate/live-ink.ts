import type { Stroke } from '#core/schemas/annotations';
import { ink, type Size } from '../marks/index.ts';

/**
 * The stroke under the pen, on one canvas over the pages. It reaches the screen without the page's
 * own painting, so the pen is as quick on a full page as on an empty one.
 */
export class LiveInk {
  #paper: CanvasRenderingContext2D | null = null;
  #frame = 0;

  attach = (canvas: HTMLCanvasElement | null) => {
    this.#paper = canvas?.getContext('2d', { desynchronized: true }) ?? null;
  };

  /** `sheet` is where the page lies on screen. */
  show(stroke: Stroke, sheet: DOMRect, page: Size): void {
    const paper = this.#paper;
    if (!paper) return;
    cancelAnimationFrame(this.#frame);
    const { canvas } = paper;
    const area = canvas.getBoundingClientRect();
    const ratio = devicePixelRatio;
    const [width, height] = [Math.round(area.width * ratio), Math.round(area.height * ratio)];
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    const scale = (sheet.width / page.width) * ratio;
    paper.reset();
    paper.setTransform(scale, 0, 0, scale, (sheet.x - area.x) * ratio, (sheet.y - area.y) * ratio);
    paper.rect(0, 0, page.width, page.height);
    paper.clip();
    ink.draw(paper, stroke, page);
  }

  /** Waits until the finished stroke has been painted in its place, or the line would blink. */
  hide(): void {
    this.#frame = requestAnimationFrame(() => {
      this.#frame = requestAnimationFrame(() => this.#paper?.reset());
    });
  }
}
