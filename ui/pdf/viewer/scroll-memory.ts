import { type RefObject, useLayoutEffect } from 'react';
import * as z from 'zod/mini';
import { readReadingState, writeReadingState } from './reading-state.ts';
import { clampScrollTop } from './smooth-scroller.ts';

const SAVE_AFTER_MS = 150;
const distance = z.number().check(z.nonnegative());
const ScrollPositionSchema = z.object({ top: distance, left: distance });

const isShown = (element: HTMLElement) => element.clientHeight > 0 && !element.closest('[hidden]');

/**
 * Remembers how far every element with `data-scroll-memory="<name>"` in `root` is scrolled, and scrolls it
 * there when it comes back. `data-scroll-ready="false"` holds that off until its content has arrived.
 */
export function attachScrollMemory(root: HTMLElement, documentId: string | undefined) {
  const restoredAs = new WeakMap<HTMLElement, string>();
  const unsaved = new Map<string, z.infer<typeof ScrollPositionSchema>>();
  let timer: number | undefined;

  function restore() {
    for (const element of [root, ...root.querySelectorAll<HTMLElement>('[data-scroll-memory]')]) {
      const { scrollMemory: name, scrollReady } = element.dataset;
      if (scrollReady === 'false') restoredAs.delete(element);
      else if (name && restoredAs.get(element) !== name && isShown(element)) {
        const stored = unsaved.get(name) ?? readReadingState(documentId, `scroll:${name}`);
        const { data } = ScrollPositionSchema.safeParse(stored);
        if (data) element.scrollTo(data.left, clampScrollTop(element, data.top));
        restoredAs.set(element, name);
      }
    }
  }

  function note({ target }: Event) {
    if (!(target instanceof HTMLElement)) return;
    const { scrollMemory: name, scrollReady } = target.dataset;
    if (!name || scrollReady === 'false' || restoredAs.get(target) !== name || !isShown(target)) return;
    unsaved.set(name, { top: target.scrollTop, left: target.scrollLeft });
    clearTimeout(timer);
    timer = setTimeout(save, SAVE_AFTER_MS);
  }

  function save() {
    clearTimeout(timer);
    for (const [name, position] of unsaved) writeReadingState(documentId, `scroll:${name}`, position);
    unsaved.clear();
  }

  const changes = new MutationObserver(restore);
  const sizes = new ResizeObserver(restore);
  restore();
  changes.observe(root, { subtree: true, childList: true, attributes: true });
  sizes.observe(root);
  root.addEventListener('scroll', note, true);
  addEventListener('pagehide', save);
  function detach() {
    changes.disconnect();
    sizes.disconnect();
    root.removeEventListener('scroll', note, true);
    removeEventListener('pagehide', save);
    save();
  }
  return { restore, detach };
}

export function useScrollMemory(root: RefObject<HTMLElement | null>, documentId: string | undefined): void {
  useLayoutEffect(
    () => (root.current ? attachScrollMemory(root.current, documentId).detach : undefined),
    [root, documentId],
  );
}
