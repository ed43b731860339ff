import { type FocusEvent, useEffect, useEffectEvent, useRef } from 'react';

/**
 * A control loses the focus while it is disabled. With this as `onFocus` around it, it gets it back. If `content` has changed
 * meanwhile, the same button may do something else, which Enter would begin: the group around it gets the focus instead.
 */
export function useFocusReturn(disabled: boolean, content?: unknown) {
  const last = useRef<{ control: HTMLElement; group: HTMLElement | null; content: unknown }>(null);
  const giveBack = useEffectEvent(() => {
    if (!last.current || document.activeElement !== document.body) return;
    const { control, group, content: before } = last.current;
    const target = control.isConnected && before === content ? control : group;
    target?.focus({ preventScroll: true });
  });
  useEffect(() => {
    if (!disabled) giveBack();
  }, [disabled]);
  return ({ target }: FocusEvent<HTMLElement>) => {
    last.current = { control: target, group: target.closest<HTMLElement>('[tabindex="-1"]'), content };
  };
}
