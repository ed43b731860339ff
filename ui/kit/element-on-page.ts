/** For about as long, the browser lets a key press open a file chooser. */
const TIMEOUT_MS = 5000;

/** The element, as soon as the screen that holds it has drawn it; null when it doesn't come. */
export function elementOnPage<Found extends HTMLElement>(selector: string): Promise<Found | null> {
  return new Promise((resolve) => {
    const settle = (found: Found | null) => {
      observer.disconnect();
      clearTimeout(timer);
      resolve(found);
    };
    const look = () => {
      const found = document.querySelector<Found>(selector);
      if (found) settle(found);
    };
    const observer = new MutationObserver(look);
    const timer = setTimeout(settle, TIMEOUT_MS, null);
    observer.observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled'] });
    look();
  });
}
