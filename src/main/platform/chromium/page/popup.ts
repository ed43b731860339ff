import { element, surface } from './surface.ts';

let popup: HTMLElement | undefined;
/** What had the keys before. */
let focused: Element | null = null;

export const isPopupOpen = () => popup !== undefined;
export const isInPopup = (event: Event) => popup !== undefined && event.composedPath().includes(popup);

/** The page hears of no press in the menu: a popover of its own would close, with what is selected in it. */
export function keepPressesInPopup(): void {
  for (const type of ['pointerdown', 'mousedown', 'mouseup'])
    addEventListener(type, (event) => isInPopup(event) && event.stopImmediatePropagation(), {
      capture: true,
    });
}

/** Opens a menu over the page. */
export function openPopup(onkeydown: (event: KeyboardEvent) => void, ...content: Node[]): HTMLElement {
  focused = document.activeElement;
  // A press beside its entries leaves it the keys: the page would take Escape for a dialog of its own.
  const opened = element('nav', { popover: 'auto', tabIndex: -1, onkeydown }, ...content);
  opened.addEventListener('toggle', ({ newState }) => {
    if (newState === 'closed' && popup === opened) closePopup(); // the event comes late: the next menu may be open
  });
  surface().append(opened);
  opened.showPopover();
  opened.querySelector<HTMLElement>('summary, button')?.focus();
  popup = opened;
  return opened;
}

export function closePopup(): void {
  popup?.remove();
  popup = undefined;
  const isLost = document.activeElement === document.body;
  if (isLost && focused instanceof HTMLElement) focused.focus({ preventScroll: true });
}
