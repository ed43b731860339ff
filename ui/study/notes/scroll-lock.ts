// The notes' side of scrolling together with the slides.
import { type RefObject, useEffect, useImperativeHandle, useLayoutEffect, useState } from 'react';
import {
  clampScrollTop,
  createSmoothScroller,
  followPdfPage,
  notesJumpMovesReadingLine,
  pageAtReadingLine,
  readingLinePage,
  SCROLL_KEYS,
} from '../../pdf/viewer/index.ts';
import type { NotesLink, ToolProps } from '../tools/inputs.ts';
import { collectSlideAnchors, type SlideAnchor } from './anchors.ts';

/** Pixels below the top of what is seen. */
const READING_LINE = 48;

type Workspace = NotesLink & Pick<ToolProps, 'jumpToPage'>;

class ScrollLock {
  workspace: Workspace;
  readonly #container: RefObject<HTMLElement | null>;
  /** Measured when they are needed, and kept until the notes change their size. */
  #anchors: SlideAnchor[] | undefined;
  #height = 0;
  #currentPage: number | null = null;
  /** The page being read when a link was followed. It must not pull the slides back. */
  #suppressedPage: number | null = null;
  #frame: number | undefined;
  /** The student scrolls the notes. The slides and the window's width move them too: this must not drive the slides. */
  #isLeading = false;
  readonly #scroller = createSmoothScroller({
    readTop: () => this.#container.current?.scrollTop ?? 0,
    writeTop: (top) => this.#container.current?.scrollTo({ top }),
  });

  constructor(container: RefObject<HTMLElement | null>, workspace: Workspace) {
    this.#container = container;
    this.workspace = workspace;
  }

  readonly followLink = (page: number) => {
    this.#currentPage = page;
    if (!this.workspace.scrollLocked) return this.workspace.jumpToPage(page);
    this.#suppressedPage = pageAtReadingLine(...this.#reading());
    this.#scroller.cancel();
    this.#driveSlides(page, true);
  };

  readonly jumpNotesToPage = (wanted: number): boolean => {
    const container = this.#container.current;
    if (!container?.checkVisibility()) return false;
    const page = Math.round(wanted);
    this.forgetAnchors();
    const [anchor] = collectSlideAnchors(container, page);
    if (!anchor) return false;
    this.#currentPage = page;
    this.#suppressedPage = null;
    this.#isLeading = false;
    if (notesJumpMovesReadingLine(...this.#reading(), page))
      this.#scroller.moveTo(clampScrollTop(container, anchor.top));
    else this.#scroller.cancel();
    return true;
  };

  readonly forgetAnchors = (): void => {
    this.#anchors = undefined;
  };

  /** Has the slides follow the student's scrolling, until the returned function is called. */
  engage(container: HTMLElement): () => void {
    const engaged = new AbortController();
    const options = { signal: engaged.signal, passive: true };
    const takeOver = () => {
      this.#scroller.cancel();
      this.#isLeading = true;
    };
    const onWheel = () => {
      takeOver();
      this.#onScroll(); // at the end of the notes, no event of their own follows
    };
    container.addEventListener('scroll', this.#onScroll, options);
    container.addEventListener('wheel', onWheel, options);
    container.addEventListener('pointerdown', takeOver, options);
    container.addEventListener(
      'keydown',
      ({ key }) => (SCROLL_KEYS.has(key) || key === 'Tab') && takeOver(),
      options,
    );
    const sizes = new ResizeObserver((changes) => {
      this.forgetAnchors();
      if (changes.some(({ target }) => target === container)) this.#isLeading = false;
    });
    for (const element of [container, ...container.children]) sizes.observe(element);
    return () => {
      engaged.abort();
      sizes.disconnect();
      this.#scroller.cancel();
      if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
      this.#frame = this.#anchors = undefined;
      this.#suppressedPage = null;
    };
  }

  readonly #onScroll = (): void => {
    if (!this.#isLeading) return;
    this.#frame ??= requestAnimationFrame(() => {
      this.#frame = undefined;
      const page = readingLinePage(...this.#reading(), this.#currentPage, this.#suppressedPage);
      if (page === null) return;
      this.#suppressedPage = null;
      if (page === this.#currentPage) return;
      this.#currentPage = page;
      this.#driveSlides(page, false);
    });
  };

  /** The places of the pages, and the line at which the student reads. */
  #reading(): [SlideAnchor[], number] {
    const container = this.#container.current;
    if (!container) return [[], 0];
    // A notice above the notes moves them without changing their own size.
    if (container.scrollHeight !== this.#height) this.forgetAnchors();
    this.#height = container.scrollHeight;
    this.#anchors ??= collectSlideAnchors(container);
    return [this.#anchors, container.scrollTop + READING_LINE];
  }

  #driveSlides(page: number, highlight: boolean): void {
    const { onNotesDrivenPageChange, jumpToPage } = this.workspace;
    followPdfPage(page, jumpToPage, onNotesDrivenPageChange, () => onNotesDrivenPageChange(0), highlight);
  }
}

/** `shownNotes` are the stored notes once they stand on screen to their end. Returns what a slide link calls. */
export function useScrollLock(
  container: RefObject<HTMLElement | null>,
  workspace: Workspace,
  shownNotes: string,
) {
  const { scrollLocked, notesJumpRef, onScrollLockResync } = workspace;
  const [lock] = useState(() => new ScrollLock(container, workspace));
  useLayoutEffect(() => {
    lock.workspace = workspace;
  });
  useImperativeHandle(notesJumpRef, () => lock.jumpNotesToPage, [lock]);
  useEffect(
    () => (scrollLocked && container.current ? lock.engage(container.current) : undefined),
    [lock, scrollLocked, container],
  );
  useEffect(() => {
    lock.forgetAnchors();
    if (scrollLocked && shownNotes) onScrollLockResync();
  }, [lock, scrollLocked, shownNotes, onScrollLockResync]);
  return lock.followLink;
}
