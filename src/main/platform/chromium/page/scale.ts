import { isMac } from './accelerator.ts';

/** A pinch on a Mac's trackpad, which arrives as a wheel with Control, would enlarge the whole page. */
export function keepScale(): void {
  if (!isMac) return;
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false });
}
