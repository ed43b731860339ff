import { isEditable, onKeyInside } from './menu.ts';
import { closePopup, isInPopup, isPopupOpen, openPopup } from './popup.ts';

/** Keeps a menu of the given length within the window. */
const place = (at: number, length: number, room: number) => `${Math.max(0, Math.min(at, room - length))}px`;

/** A right click on selected words offers to copy them. `createEntry` makes the menu's own Copy. */
export function installContextMenu(createEntry: () => HTMLElement | undefined): void {
  const offerCopy = ({ clientX, clientY }: MouseEvent) => {
    const copy = createEntry();
    if (!copy) return;
    copy.onclick = () => {
      closePopup();
      document.execCommand('copy'); // the host would press a key for it, which shows the keyboard's focus ring
    };
    const menu = openPopup(onKeyInside, copy);
    menu.className = 'menu';
    const { clientWidth, clientHeight } = document.documentElement;
    // Under the pointer: on a Mac, Control and a click open it too, and a release beside it would close it.
    menu.style.left = place(clientX - 4, menu.offsetWidth, clientWidth);
    menu.style.top = place(clientY - 4, menu.offsetHeight, clientHeight);
  };
  const onContextMenu = (event: MouseEvent) => {
    const { target } = event;
    if (isPopupOpen() && !isInPopup(event)) closePopup();
    if (isEditable(target)) return;
    // The browser's own menu offers Back and Reload, which the window takes for a close.
    event.preventDefault();
    const selection = getSelection();
    if (selection?.toString().trim() && selection.containsNode(target as Node, true)) offerCopy(event);
  };
  addEventListener('contextmenu', onContextMenu, { capture: true }); // the page may keep the event to itself
}
