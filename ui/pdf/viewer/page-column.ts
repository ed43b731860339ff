import type { Rect } from '../marks/index.ts';

/** In pixels, around the column. The style sheet has the same value. */
export const COLUMN_PADDING = 8;

/** Pages this near to the view are drawn ahead. */
const RENDER_MARGIN = 1000;
const FULLY_VISIBLE = 0.98;
/** So many pixels of something large are noticed when they change. */
const ENOUGH = 40;

export interface PageSpan {
  first: number;
  last: number;
}

/** A point of a page, in shares of its box, and where in the view that point is. */
export interface Anchor {
  box: HTMLElement;
  xShare: number;
  yShare: number;
  viewX: number;
  viewY: number;
}

const overlap = (start: number, length: number, viewStart: number, viewLength: number) =>
  Math.max(0, Math.min(start + length, viewStart + viewLength) - Math.max(start, viewStart));

/**
 * Keeps the view while it shows enough of a part of the page. Otherwise the page begins where the view does, or the part
 * comes into the middle if it is further on.
 */
const startToSee = (
  start: number,
  length: number,
  viewStart: number,
  viewLength: number,
  pageStart: number,
) =>
  overlap(start, length, viewStart, viewLength) >= Math.min(length / 2, ENOUGH)
    ? viewStart
    : Math.max(pageStart, start + (length - viewLength) / 2);

/** Measures where the pages are. Nothing is cached, so it is always the current layout. */
export class PageColumn {
  readonly area: HTMLElement;
  readonly element: HTMLElement;

  constructor(area: HTMLElement, element: HTMLElement) {
    this.area = area;
    this.element = element;
  }

  get pageCount(): number {
    return this.element.childElementCount;
  }

  /** In CSS pixels; 0 while the view is hidden. */
  get pageWidth(): number {
    return this.area.clientHeight > 0 ? this.box(1).offsetWidth : 0;
  }

  box(page: number): HTMLElement {
    const box = this.element.children[page - 1];
    if (!(box instanceof HTMLElement)) throw new Error(`There is no page ${page}.`);
    return box;
  }

  /** The number of the page that the element is on. Nothing beside the pages, or if a new version lacks that page. */
  pageWith(element: Element): number | undefined {
    const box = element.closest<HTMLElement>('[data-page]');
    return box && this.element.contains(box) ? Number(box.dataset.page) : undefined;
  }

  /** How much of the page is in view, from 0 to 1. */
  visibleRatio(page: number): number {
    if (page > this.pageCount) return 0; // a new version lacks it
    const { scrollTop, scrollLeft, clientWidth, clientHeight } = this.area;
    const { offsetTop, offsetLeft, offsetWidth, offsetHeight } = this.box(page);
    const width = overlap(this.element.offsetLeft + offsetLeft, offsetWidth, scrollLeft, clientWidth);
    const height = overlap(offsetTop, offsetHeight, scrollTop, clientHeight);
    return (width * height) / (offsetWidth * offsetHeight) || 0;
  }

  /** Where to scroll so that the student sees that part of a page. */
  viewOf(page: number, part: Rect): { left: number; top: number } {
    const { scrollTop, scrollLeft, clientWidth, clientHeight } = this.area;
    const box = this.box(page);
    const [width, height] = [part.width * box.offsetWidth, part.height * box.offsetHeight];
    const [left, top] = [this.element.offsetLeft + box.offsetLeft, box.offsetTop];
    return {
      left: startToSee(left + part.x * box.offsetWidth, width, scrollLeft, clientWidth, left),
      top: startToSee(top + part.y * box.offsetHeight, height, scrollTop, clientHeight, top),
    };
  }

  isSeenWhole(page: number): boolean {
    return this.visibleRatio(page) >= FULLY_VISIBLE;
  }

  /** `best` is the page most in view; `current` the first that is seen whole, else the best. */
  leadingPages(): { best: number; current: number } {
    const { first, last } = this.pagesInView();
    const pages = Array.from({ length: last - first + 1 }, (_, index) => first + index);
    const best = pages.reduce((one, other) =>
      this.visibleRatio(other) > this.visibleRatio(one) ? other : one,
    );
    return { best, current: pages.find((page) => this.isSeenWhole(page)) ?? best };
  }

  pagesInView(): PageSpan {
    return this.#span(0);
  }

  /** With those that are drawn ahead. */
  pagesNearView(): PageSpan {
    return this.#span(RENDER_MARGIN);
  }

  /** The order of drawing: what is most in view comes first, then the rest by its distance. */
  drawingRank(page: number): number {
    const { scrollTop, clientHeight } = this.area;
    const { offsetTop, offsetHeight } = this.box(page);
    const distance = Math.max(scrollTop - offsetTop - offsetHeight, offsetTop - scrollTop - clientHeight);
    return distance < 0 ? -this.visibleRatio(page) : distance;
  }

  /** Of the page at that point, or of another one. For a point that isn't on it, the shares lie outside 0 to 1. */
  anchorAt(viewX: number, viewY: number, box = this.box(this.#pageAt(this.area.scrollTop + viewY))): Anchor {
    const x = this.area.scrollLeft + viewX - this.element.offsetLeft;
    const y = this.area.scrollTop + viewY;
    const { offsetTop, offsetLeft, offsetWidth, offsetHeight } = box;
    return {
      box,
      xShare: (x - offsetLeft) / offsetWidth,
      yShare: (y - offsetTop) / offsetHeight,
      viewX,
      viewY,
    };
  }

  /** Whether the room that `hold` has made above the first page is out of view by now. */
  get hasSpareRoom(): boolean {
    const room = this.box(1).offsetTop - COLUMN_PADDING;
    return room > 0 && this.area.scrollTop >= room;
  }

  /**
   * Scrolls the anchor's point back to its place in the view. With `makesRoom` also where the column begins or ends too
   * near to it, since pages were removed there.
   */
  hold({ box, xShare, yShare, viewX, viewY }: Anchor, makesRoom = false): void {
    if (!box.isConnected) return; // the page is gone, and the next one takes its place
    const { style } = this.element;
    style.removeProperty('--room-above');
    style.removeProperty('min-height');
    const { offsetTop, offsetLeft, offsetWidth, offsetHeight } = box;
    const x = this.element.offsetLeft + offsetLeft + offsetWidth * xShare;
    const top = Math.round(offsetTop + offsetHeight * yShare - viewY);
    if (makesRoom) {
      style.setProperty('--room-above', `${Math.max(0, -top)}px`);
      style.minHeight = `${Math.max(0, top) + this.area.clientHeight}px`;
    }
    this.area.scrollTo(Math.round(x - viewX), top);
  }

  #span(margin: number): PageSpan {
    const { scrollTop, clientHeight } = this.area;
    return { first: this.#pageAt(scrollTop - margin), last: this.#pageAt(scrollTop + clientHeight + margin) };
  }

  /** The first page that ends below `y`, or else the last one. */
  #pageAt(y: number): number {
    let [low, high] = [1, this.pageCount];
    while (low < high) {
      const middle = (low + high) >> 1;
      const { offsetTop, offsetHeight } = this.box(middle);
      if (offsetTop + offsetHeight > y) high = middle;
      else low = middle + 1;
    }
    return low;
  }
}
