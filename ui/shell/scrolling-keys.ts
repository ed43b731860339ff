import { useEffect } from 'react';
import { isDialogOrMenuOpen, isEditable } from '../kit/keyboard.ts';

/** As far as the browser itself scrolls. */
function distanceOf({ key, shiftKey }: KeyboardEvent, page: HTMLElement): number | undefined {
  const screen = 0.875 * page.clientHeight;
  const distances: Record<string, number> = {
    ArrowDown: 40,
    ArrowUp: -40,
    PageDown: screen,
    PageUp: -screen,
    ' ': shiftKey ? -screen : screen,
    End: page.scrollHeight,
    Home: -page.scrollHeight,
  };
  return distances[key];
}

/**
 * Scrolls the page by key while the focus is in the frame around it, or nowhere. The browser scrolls only what has
 * the focus, else what was pressed last: often the sidebar, and at first nothing.
 */
export function useScrollingKeys(): void {
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    let pressed: EventTarget | null = null;
    const onPress = ({ target }: Event) => {
      pressed = target;
    };
    const onKey = (event: KeyboardEvent) => {
      const { key, target, altKey, ctrlKey, metaKey, defaultPrevented } = event;
      if (!(target instanceof HTMLElement) || altKey || ctrlKey || metaKey) return;
      if (defaultPrevented || isEditable(target) || isDialogOrMenuOpen()) return;
      if (key === ' ' && target.matches('button')) return;
      // A lecture and the assistant have keys of their own.
      const page = document.querySelector<HTMLElement>(
        'main.desktop-page:not([hidden], [data-page="study"])',
      );
      if (!page || page.scrollHeight <= page.clientHeight) return; // The sidebar may still have more to show
      const isNowhere = target === document.body;
      const isInFrame = isNowhere || page.parentElement?.contains(target);
      const scrollsAnyway = page.contains(isNowhere ? (pressed as Node | null) : target);
      const top = isInFrame && !scrollsAnyway && distanceOf(event, page);
      if (!top) return;
      event.preventDefault();
      page.scrollBy({ top }); // At once: a gliding page would lose the keys pressed meanwhile
    };
    addEventListener('pointerdown', onPress, { capture: true, signal });
    addEventListener('keydown', onKey, { signal });
    return () => listening.abort();
  }, []);
}
