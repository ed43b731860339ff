/** In pixels, around the column. The style sheet has the same value. */
export const COLUMN_PADDING = 8;

/** Pages this near to the view are drawn ahead. */
const RENDER_MARGIN = 1000;
const FULLY_VISIBLE = 0.98;

export interface PageSpan {
  first: number;
  last: number;
}

/** A point of a page, in shares of its box, and where in the view that point is. */
export interface Anchor {
  page: number;
  xShare: number;
  yShare: number;
  viewX: number;
  viewY: number;
}

const overlap = (start: number, length: number, viewStart: number, viewLength: number) =>
  Math.max(0, Math.min(start + length, viewStart + viewLength) - Math.max(start, viewStart));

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

  /** How much of the page is in view, from 0 to 1. */
  visibleRatio(page: number): number {
    const { scrollTop, scrollLeft, clientWidth, clientHeight } = this.area;
    const { offsetTop, offsetLeft, offsetWidth, offsetHeight } = this.box(page);
    const width = overlap(this.element.offsetLeft + offsetLeft, offsetWidth, scrollLeft, clientWidth);
    const height = overlap(offsetTop, offsetHeight, scrollTop, clientHeight);
    return (width * height) / (offsetWidth * offsetHeight) || 0;
  }

  /** `best` is the page most in view; `current` the first that is seen whole, else the best. */
  leadingPages(): { best: number; current: number } {
    const { first, last } = this.pagesInView();
    const pages = Array.from({ length: last - first + 1 }, (_, index) => first + index);
    const best = pages.reduce((one, other) =>
      this.visibleRatio(other) > this.visibleRatio(one) ? other : one,
    );
    return { best, current: pages.find((page) => this.visibleRatio(page) >= FULLY_VISIBLE) ?? best };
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

  /** For a point between two pages, the shares lie outside 0 to 1. */
  anchorAt(viewX: number, viewY: number): Anchor {
    const x = this.area.scrollLeft + viewX - this.element.offsetLeft;
    const y = this.area.scrollTop + viewY;
    const page = this.#pageAt(y);
    const { offsetTop, offsetLeft, offsetWidth, offsetHeight } = this.box(page);
    return {
      page,
      xShare: (x - offsetLeft) / offsetWidth,
      yShare: (y - offsetTop) / offsetHeight,
      viewX,
      viewY,
    };
  }

  /** Scrolls the anchor's point back to its place in the view. */
  hold({ page, xShare, yShare, viewX, viewY }: Anchor): void {
    const { offsetTop, offsetLeft, offsetWidth, offsetHeight } = this.box(page);
    const x = this.element.offsetLeft + offsetLeft + offsetWidth * xShare;
    this.area.scrollTo(Math.round(x - viewX), Math.round(offsetTop + offsetHeight * yShare - viewY));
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
