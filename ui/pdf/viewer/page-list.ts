import { createPageFollowAnimator, settleFollowedPage } from './followed-page.ts';
import type { PdfJump } from './jump.ts';
import { type Anchor, COLUMN_PADDING, type PageColumn, type PageSpan } from './page-column.ts';
import { clampPage } from './reading-state.ts';
import { attachScrollMemory } from './scroll-memory.ts';
import { clampScrollTop, createSmoothScroller, SCROLL_KEYS } from './smooth-scroller.ts';
import { attachTabOrder } from './tab-order.ts';
import { wheelDeltaPixels } from './zoom.ts';

const SCROLLING_ENDS_MS = 160;
/** After a jump to other pages, what is drawn ahead waits so long: the student may jump on. */
const NEIGHBOURS_AFTER_MS = 250;
/**
 * After a jump, the rest of the program learns of it after this time at the latest, even if the pages aren't drawn
 * yet.
 */
const LONGEST_ARRIVAL_MS = 100;
const RING_MS = 1200;
const RING = { outline: '2px solid var(--accent-text)', outlineOffset: '2px' };

export interface PageListView extends PageSpan {
  /** In CSS pixels. */
  pageWidth: number;
}

interface PageListOptions {
  documentId: string | undefined;
  resumePage: number;
  /** Settles when these pages have their pictures. */
  draw(view: PageListView): Promise<unknown>;
  /** Called with the same pages, to render the layers on their pictures. */
  onView(view: PageListView): void;
  /** As `onView`, but the layers must be there when this returns: the student is about to write on one. */
  onPress(view: PageListView): void;
  /** The new zoom must be in the layout, and measured, when this returns. */
  onWheelZoom(pixels: number): void;
  onCurrentPage(page: number): void;
  onFollowedPage(page: number): void;
  onScrolling(scrolling: boolean): void;
}

async function shownWith(pictures: Promise<unknown>): Promise<void> {
  await pictures;
  await new Promise(requestAnimationFrame);
  await scheduler.postTask(() => {}); // the frame is painted first
}

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** All that moves in the column of pages: scrolling, jumps, the pinch, and the reports on where the student is. */
export class PageList {
  readonly column: PageColumn;
  readonly #options: PageListOptions;
  readonly #life = new AbortController();
  readonly #sizes = new ResizeObserver(() => this.measure());
  readonly #followed;
  readonly #glider;
  readonly #memory;
  /** The last jump, until the student moves the list. */
  #jumped?: { to: number; onFollowEnd?(): void };
  #currentPage?: number;
  /** Where the list was at the last report. */
  #reportedTop = 0;
  #scrollingTimer?: number;
  /** The pages that were last reported as near the view. */
  #drawn: PageSpan = { first: 0, last: 0 };
  #neighboursTimer?: number;
  /** Settles when the pages that a jump has led to are on screen. */
  #arrival?: Promise<void>;
  /** Where the list has scrolled by itself, to keep the student's place. */
  #keptTop?: number;
  /** The place being read, and where its page was. */
  #place?: { anchor: Anchor; pageWidth: number; pageTop: number };
  /** The page that was pressed last: if it is in view, the student writes there. */
  #pressedPage?: HTMLElement;
  #pinch?: { pixels: number; frame: number };
  /** The point under a pinch. While it zooms, this is kept in place instead of `#place`. */
  #pinchAnchor?: Anchor;

  constructor(column: PageColumn, options: PageListOptions) {
    const { area } = column;
    this.column = column;
    this.#options = options;
    this.#memory = attachScrollMemory(area, options.documentId);
    this.#followed = createPageFollowAnimator(options.onFollowedPage);
    this.#glider = createSmoothScroller({
      readTop: () => area.scrollTop,
      writeTop: (top) => area.scrollTo({ top }),
      onSettled: () => {
        // At once: whoever led the list here is told next that it has arrived.
        if (this.#jumped) this.#followed.arriveAt(this.#jumped.to);
        this.#endJump();
      },
    });
    const { signal } = this.#life;
    area.addEventListener('scroll', () => this.#scrolled(), { passive: true, signal });
    area.addEventListener('wheel', (event) => this.#wheeled(event), { passive: false, signal });
    area.addEventListener('pointerdown', (event) => this.#pressed(event), { capture: true, signal });
    area.addEventListener('keydown', ({ key }) => SCROLL_KEYS.has(key) && this.#endJump(), { signal });
    attachTabOrder(column, signal);
    // In device pixels, so that it tells of a move to another display too.
    this.#sizes.observe(area, { box: 'device-pixel-content-box' });
  }

  close(): void {
    this.#life.abort();
    this.#sizes.disconnect();
    this.#followed.cancel();
    this.#endJump();
    this.#memory.detach();
    if (this.#pinch) cancelAnimationFrame(this.#pinch.frame);
    if (this.#scrollingTimer !== undefined) this.#stopScrolling();
    clearTimeout(this.#neighboursTimer);
  }

  /** Keeps the student's place when its page has another size or is elsewhere, then reports what is in view. */
  measure(): void {
    const { column } = this;
    const { pageWidth } = column;
    if (pageWidth <= 0) return;
    const place = this.#place;
    const isSameWidth = place?.pageWidth === pageWidth;
    if (!isSameWidth || place.anchor.box.offsetTop !== place.pageTop) {
      if (place) column.hold(this.#pinchAnchor ?? place.anchor, isSameWidth);
      else this.#resume();
      this.#keptTop = column.area.scrollTop;
    }
    if (column.hasSpareRoom) column.hold(column.anchorAt(0, 0), true);
    this.#notePlace();
    const isOpening = this.#drawn.last === 0;
    const isElsewhere = this.#choosePages();
    const view = { ...this.#drawn, pageWidth };
    const pictures = this.#options.draw(view);
    if (isElsewhere && !isOpening) this.#arrival ??= this.#arrive(pictures);
    this.#tell(() => this.#report(view));
  }

  #notePlace(): void {
    const { column } = this;
    const pressed = this.#pressedPage && column.pageWith(this.#pressedPage);
    const isInView = pressed !== undefined && column.visibleRatio(pressed) > 0;
    const box = column.box(isInView ? pressed : column.leadingPages().current);
    const anchor = column.anchorAt(column.area.clientWidth / 2, COLUMN_PADDING, box);
    this.#place = { anchor, pageWidth: column.pageWidth, pageTop: box.offsetTop };
  }

  async #arrive(pictures: Promise<unknown>): Promise<void> {
    await Promise.race([shownWith(pictures), pause(LONGEST_ARRIVAL_MS)]);
    this.#arrival = undefined;
  }

  /**
   * Reports are delayed until a jump's pages are drawn, since what the program does with them would hold up the
   * drawing.
   */
  #tell(news: () => void): void {
    const { signal } = this.#life;
    if (this.#arrival && !signal.aborted) this.#arrival.then(() => signal.aborted || news());
    else news();
  }

  #report(view: PageListView): void {
    const { column } = this;
    if (column.pageWidth <= 0) return; // it was hidden meanwhile, and would report the first page
    this.#options.onView(view);
    const { best, current } = column.leadingPages();
    if (current !== this.#currentPage) this.#options.onCurrentPage(current);
    this.#currentPage = current;
    const { scrollTop } = column.area;
    const isGoingBack = !this.#jumped && scrollTop < this.#reportedTop;
    this.#reportedTop = scrollTop;
    // A page that was asked for is followed, whatever else is in view with it.
    const shown = this.#jumped?.to ?? this.#followed.current() ?? best;
    const settled = settleFollowedPage(shown, best, column.visibleRatio(shown), column.visibleRatio(best));
    // On the way back, the page to read comes in at the top while the one before leaves at the bottom.
    this.#followed.moveTo(isGoingBack ? Math.min(settled, current) : settled);
  }

  /** Returns whether the student has jumped away from all that was drawn. */
  #choosePages(): boolean {
    clearTimeout(this.#neighboursTimer);
    const near = this.column.pagesNearView();
    const isElsewhere = near.first > this.#drawn.last || near.last < this.#drawn.first;
    if (isElsewhere) this.#neighboursTimer = setTimeout(() => this.measure(), NEIGHBOURS_AFTER_MS);
    this.#drawn = isElsewhere ? this.column.pagesInView() : near;
    return isElsewhere;
  }

  readonly jump: PdfJump = (page, options = {}) => {
    const { area, pageCount, pageWidth } = this.column;
    if (pageWidth <= 0) return false;
    // A view that has just been shown first restores its place. Otherwise it would do so after the jump.
    if (this.#place?.pageWidth !== pageWidth) this.measure();
    const target = clampPage(page, pageCount);
    const box = this.column.box(target);
    const view = options.reveal && this.column.viewOf(target, options.reveal);
    if (view?.top === area.scrollTop && view.left === area.scrollLeft) return true;
    if (options.follow) {
      options.onFollowStart?.();
      this.#jumped = { to: target, onFollowEnd: options.onFollowEnd };
      this.#glider.moveTo(clampScrollTop(area, box.offsetTop - COLUMN_PADDING));
    } else {
      this.#endJump();
      this.#jumped = { to: target };
      area.scrollTo(view ?? { top: box.offsetTop, behavior: options.behavior ?? 'smooth' });
      if (view) this.#keptTop = area.scrollTop;
      // Draws now, without waiting for the scroll event of the next frame.
      this.measure();
    }
    if (options.highlight !== false) box.animate([RING, RING], RING_MS);
    return true;
  };

  #resume(): void {
    const { area, pageCount } = this.column;
    const page = clampPage(this.#options.resumePage, pageCount);
    this.#memory.restore();
    // The remembered pixels lead to another page once the window has another width.
    if (page > 1 && this.column.leadingPages().current !== page) {
      area.scrollTo({ top: this.column.box(page).offsetTop - COLUMN_PADDING });
    }
  }

  #endJump(): void {
    const jumped = this.#jumped;
    this.#jumped = undefined;
    this.#glider.cancel();
    jumped?.onFollowEnd?.();
  }

  /** A page's layers come a moment after the page. A press that is quicker has them come at once, and is theirs. */
  #pressed(event: PointerEvent): void {
    this.#endJump();
    const { target, clientX, clientY } = event;
    if (!(target instanceof Element)) return;
    const page = this.column.pageWith(target);
    if (page) this.#pressedPage = this.column.box(page);
    this.#notePlace();
    if (!target.matches('[data-page], [data-page] > canvas')) return;
    this.measure();
    this.#options.onPress({ ...this.#drawn, pageWidth: this.column.pageWidth });
    const layer = document.elementFromPoint(clientX, clientY);
    if (!layer || layer === target) return;
    event.stopPropagation();
    layer.dispatchEvent(new PointerEvent(event.type, event));
  }

  #scrolled(): void {
    this.measure();
    if (this.column.area.scrollTop === this.#keptTop) return;
    this.#keptTop = undefined;
    if (this.#scrollingTimer === undefined) this.#tell(() => this.#options.onScrolling(true));
    clearTimeout(this.#scrollingTimer);
    this.#scrollingTimer = setTimeout(() => this.#stopScrolling(), SCROLLING_ENDS_MS);
  }

  #stopScrolling(): void {
    clearTimeout(this.#scrollingTimer);
    this.#scrollingTimer = undefined;
    this.#tell(() => this.#options.onScrolling(false));
  }

  /** A pinch on the trackpad arrives as a wheel with Control. */
  #wheeled(event: WheelEvent): void {
    this.#endJump();
    if (!event.ctrlKey) return;
    event.preventDefault();
    const { area } = this.column;
    const { left, top } = area.getBoundingClientRect();
    this.#pinchAnchor = this.column.anchorAt(event.clientX - left, event.clientY - top);
    this.#pinch ??= { pixels: 0, frame: requestAnimationFrame(() => this.#zoomByPinch()) };
    this.#pinch.pixels += wheelDeltaPixels(event, area.clientHeight);
  }

  #zoomByPinch(): void {
    this.#options.onWheelZoom(this.#pinch?.pixels ?? 0);
    this.#pinch = undefined;
    this.#pinchAnchor = undefined;
  }
}
