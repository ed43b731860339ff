import { writeStored } from './storage.ts';

/** Read by public/first-frame.js, before any of the program has loaded. */
const key = 'mivex:first-frame';

/** Keeps the frame for the next start, without the page in it. Its looks depend on the style sheet. */
export function keepFirstFrame(frame: HTMLElement): void {
  const style = document.querySelector<HTMLLinkElement>('link[rel="stylesheet"]')?.href;
  if (!style) return; // a development server's page has none
  const copy = frame.cloneNode(true) as HTMLElement;
  copy.dataset.remembered = '';
  copy.lang = document.documentElement.lang;
  copy.querySelector('main')?.replaceChildren();
  writeStored(key, JSON.stringify({ style, html: copy.outerHTML }));
}

/** For a change that the next start must not show too late. */
export const forgetFirstFrame = () => writeStored(key, '{}');
