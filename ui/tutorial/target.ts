import { useLayoutEffect, useState } from 'react';
import { isDialogOpen } from '../kit/keyboard.ts';
import type { Edges, Size } from './placement.ts';
import type { Stop } from './stops.ts';

const MOVING_EVENTS = ['resize', 'scroll', 'transitionend', 'animationend'];

interface Measured {
  target: Edges;
  workArea?: Edges;
  view: Size;
}

function isShown(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0 && getComputedStyle(element).visibility !== 'hidden';
}

function edgesOf(element: Element): Edges {
  const { top, right, bottom, left } = element.getBoundingClientRect();
  return { top, right, bottom, left };
}

function measure(element: Element, workArea: string | undefined): Measured {
  const around = workArea && element.closest(workArea);
  return {
    target: edgesOf(element),
    workArea: around ? edgesOf(around) : undefined,
    view: { width: innerWidth, height: innerHeight },
  };
}

/** Follows the first visible element that matches. There is none while a dialog has the student's attention. */
export function useTarget({ selector, workArea }: Stop): Measured | undefined {
  const [measured, setMeasured] = useState<Measured>();

  useLayoutEffect(() => {
    let followed: Element | undefined;
    function update() {
      const found = isDialogOpen() ? undefined : [...document.querySelectorAll(selector)].find(isShown);
      if (found !== followed) {
        sizes.disconnect();
        if (found) sizes.observe(found);
        followed = found;
      }
      const seen = found && measure(found, workArea);
      setMeasured((known) => (JSON.stringify(known) === JSON.stringify(seen) ? known : seen));
    }

    const sizes = new ResizeObserver(update);
    const changes = new MutationObserver(update);
    changes.observe(document.body, {
      subtree: true,
      childList: true,
      attributeFilter: ['hidden', 'inert', 'data-closed'],
    });
    for (const type of MOVING_EVENTS) addEventListener(type, update, true);
    update();
    return () => {
      sizes.disconnect();
      changes.disconnect();
      for (const type of MOVING_EVENTS) removeEventListener(type, update, true);
    };
  }, [selector, workArea]);

  return measured;
}
