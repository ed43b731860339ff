// The places in the rendered notes that belong to a page.

const ANCHOR_OFFSET = 12;

export interface SlideAnchor {
  page: number;
  /** From the top of what scrolls. */
  top: number;
  inHeading: boolean;
}

/** From the top down; those at one height stay in the order of the text. */
export function collectSlideAnchors(container: HTMLElement): SlideAnchor[] {
  const origin = container.getBoundingClientRect().top - container.scrollTop;
  return [...container.querySelectorAll<HTMLElement>('[data-slide-page]')]
    .filter((chip) => chip.checkVisibility()) // in a closed explanation it has no place
    .flatMap((chip) => {
      const heading = chip.closest('h1, h2, h3, h4, h5, h6');
      const top = Math.max(0, (heading ?? chip).getBoundingClientRect().top - origin - ANCHOR_OFFSET);
      const pages = (chip.dataset.slidePages ?? chip.dataset.slidePage ?? '').split(',').map(Number);
      return pages.filter((page) => page > 0).map((page) => ({ page, top, inHeading: heading !== null }));
    })
    .sort((one, other) => one.top - other.top);
}

/** Headings say which page is being read; links in the text do so only where no heading does. */
export function preferHeadings(anchors: SlideAnchor[]): SlideAnchor[] {
  const inHeadings = anchors.filter(({ inHeading }) => inHeading);
  return inHeadings.length > 0 ? inHeadings : anchors;
}

/** Where a heading names several pages, `preferred` stays the one that is read. */
export function pageAtReadingLine(anchors: SlideAnchor[], line: number, preferred?: number) {
  const passed = anchors.findLast(({ top }) => top <= line) ?? anchors[0];
  const pages = anchors.filter(({ top }) => top === passed?.top).map(({ page }) => page);
  return pages.find((page) => page === preferred) ?? pages[0];
}
