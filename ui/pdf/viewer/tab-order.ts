import type { PageColumn } from './page-column.ts';

/** Without the browser's scrolling. Returns false where there is no text to select. */
function focusText(page: HTMLElement): boolean {
  const text = page.querySelector<HTMLElement>('[role="document"][tabindex]');
  text?.focus({ preventScroll: true });
  return text !== null;
}

/**
 * Tab leads to the text of the page being read, then through the others that are seen whole, and on to what follows the
 * list. The browser would lead through every page that is drawn, and scroll to each.
 */
export function attachTabOrder(column: PageColumn, signal: AbortSignal): void {
  function onKey(event: KeyboardEvent) {
    const { key, shiftKey, ctrlKey, target, defaultPrevented } = event;
    if (key !== 'Tab' || shiftKey || ctrlKey || defaultPrevented) return;
    if (!(target instanceof Element && column.area.contains(target))) return;
    const { current } = column.leadingPages();
    const from = column.pageWith(target);
    const next = from && column.visibleRatio(from) > 0 ? Math.max(from + 1, current) : current;
    const isStop = next === current || column.isSeenWhole(next);
    if (isStop && focusText(column.box(next))) event.preventDefault();
  }
  // The page's own keys come first: with selected words, Tab leads to what can be done with them.
  window.addEventListener('keydown', onKey, { signal });
}
