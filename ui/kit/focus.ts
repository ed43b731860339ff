import { type RefObject, useEffect, useRef } from 'react';

/** When `view` changes and the focused element has gone with the old one, the focus moves to `target`. */
export function useFocusAfterChange(target: RefObject<HTMLElement | null>, view: unknown): void {
  const shown = useRef(view);
  useEffect(() => {
    if (shown.current === view) return;
    shown.current = view;
    const focused = document.activeElement;
    if (focused === document.body || focused?.matches(':disabled'))
      target.current?.focus({ preventScroll: true });
  }, [target, view]);
}
