import { type FocusEvent, useEffect, useEffectEvent, useRef } from 'react';

/**
 * A control loses the focus while it is disabled. With this as `onFocus` around it, it gets it back. If `shown` has changed
 * since, the control may do something else now, and Enter would begin that: its group gets the focus, where that can have it.
 */
export function useFocusReturn(disabled: boolean, shown?: unknown) {
  const last = useRef<{ control: HTMLElement; group: HTMLElement | null; shown: unknown }>(null);
  const giveBack = useEffectEvent(() => {
    if (!last.current || document.activeElement !== document.body) return;
    const { control, group, shown: before } = last.current;
    const target = control.isConnected && before === shown ? control : group;
    target?.focus({ preventScroll: true });
  });
  useEffect(() => {
    if (!disabled) giveBack();
  }, [disabled]);
  return ({ target }: FocusEvent<HTMLElement>) => {
    last.current = { control: target, group: target.closest<HTMLElement>('[tabindex="-1"]'), shown };
  };
}
