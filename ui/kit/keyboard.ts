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

/** Whether `target` is a field with a text, which has an undo of its own. */
export const holdsText = (target: EventTarget | null) =>
  isEditable(target) && !(target instanceof HTMLElement && target.matches('select, [type="range"]'));

/** One that is only fading out no longer holds the keyboard. */
const isOpen = (role: string) => document.querySelector(`[role="${role}"]:not([data-closed])`) !== null;

export const isDialogOpen = () => isOpen('dialog') || isOpen('alertdialog');
export const isDialogOrMenuOpen = () => isDialogOpen() || isOpen('menu');

/** Moves the focus through `rows` by the arrows, Home and End. Leaves the key alone when no row has the focus. */
export function moveFocus(
  event: ReactKeyboardEvent,
  rows: HTMLElement[],
  { wrap = false, sideways = false } = {},
): void {
  const here = rows.indexOf(event.target as HTMLElement);
  const [back, forth] = sideways ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
  const places: Record<string, number> = {
    [back]: here - 1,
    [forth]: here + 1,
    Home: 0,
    End: rows.length - 1,
  };
  const next = places[event.key];
  if (here < 0 || next === undefined) return;
  event.preventDefault();
  (wrap ? rows.at(next % rows.length) : rows[next])?.focus();
}
