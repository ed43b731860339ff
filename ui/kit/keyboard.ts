import type { KeyboardEvent as ReactKeyboardEvent } from 'react';

/** While a syllable is being composed, Enter and Escape belong to the input method. */
export function isComposing(event: KeyboardEvent | ReactKeyboardEvent): boolean {
  const native = 'nativeEvent' in event ? event.nativeEvent : event;
  return native.isComposing || native.keyCode === 229;
}

/** Whether keys pressed on `target` edit something. */
export function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'))
  );
}

/** A dialog or menu that is only fading out no longer holds the keyboard. */
export function isDialogOrMenuOpen(): boolean {
  const open = ':is([role="dialog"], [role="alertdialog"], [role="menu"]):not([data-closed])';
  return document.querySelector(open) !== null;
}
