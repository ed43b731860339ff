import { type FocusEvent, useEffect, useRef } from 'react';

/** A control loses the focus while it is disabled. With this as `onFocus` around it, it gets it back. */
export function useFocusReturn(disabled: boolean) {
  const focused = useRef<HTMLElement>(null);
  useEffect(() => {
    if (!disabled && document.activeElement === document.body)
      focused.current?.focus({ preventScroll: true });
  }, [disabled]);
  return (event: FocusEvent<HTMLElement>) => {
    focused.current = event.target;
  };
}
