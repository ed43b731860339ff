// The places in the rendered notes that belong to a page.

const ANCHOR_OFFSET = 12;

export interface SlideAnchor {
  page: number;
  /** From the top of what scrolls. */
  top: number;
}

/**
 * The places of all pages or of one, from the top down. Headings say which page is being read; links in the text do
 * so only where no heading does, and are measured only then: that may lay out text that is out of sight.
 */
export function collectSlideAnchors(container: HTMLElement, only?: number): SlideAnchor[] {
  const places = [...container.querySelectorAll<HTMLElement>('[data-slide-page]')].flatMap((chip) => {
    if (chip.closest('details:not([open]) > .study-explanation-content')) return []; // folded away
    const heading = chip.closest('h1, h2, h3, h4, h5, h6');
    const pages = (chip.dataset.slidePages ?? chip.dataset.slidePage ?? '').split(',').map(Number);
    return pages
      .filter((page) => page > 0 && page === (only ?? page))
      .map((page) => ({ page, element: heading ?? chip, inHeading: heading !== null }));
  });
  const inHeadings = places.filter(({ inHeading }) => inHeading);
  const origin = container.getBoundingClientRect().top - container.scrollTop + ANCHOR_OFFSET;
  return (inHeadings.length > 0 ? inHeadings : places)
    .map(({ page, element }) => ({ page, top: Math.max(0, element.getBoundingClientRect().top - origin) }))
    .sort((one, other) => one.top - other.top);
}
