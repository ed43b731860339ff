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
 * there when it comes back. `data-scroll-ready="false"` holds that off until its content has arrived. Content that is
 * "growing" gets `data-scroll-awaited` until it reaches that place, so that it can stay out of sight instead of jumping.
 */
export function attachScrollMemory(root: HTMLElement, documentId: string | undefined) {
  const restoredAs = new WeakMap<HTMLElement, string>();
  const watched = new WeakSet<Element>();
  const unsaved = new Map<string, z.infer<typeof ScrollPositionSchema>>();
  let timer: number | undefined;

  function restore(isLaidOut = false) {
    for (const element of [root, ...root.querySelectorAll<HTMLElement>('[data-scroll-memory]')]) {
      const { scrollMemory: name, scrollReady } = element.dataset;
      if (scrollReady === 'false') restoredAs.delete(element);
      if (!name || scrollReady === 'false' || restoredAs.get(element) === name) continue;
      const isGrowing = scrollReady === 'growing';
      if (!isGrowing && !isShown(element)) continue;
      const stored = unsaved.get(name) ?? readReadingState(documentId, `scroll:${name}`);
      const { data } = ScrollPositionSchema.safeParse(stored);
      if (isGrowing && data?.top) {
        element.toggleAttribute('data-scroll-awaited', true);
        watchGrowth(element);
        // To measure it after each of its changes would lay it out twice a frame.
        if (!isLaidOut || element.scrollHeight - element.clientHeight < data.top) continue;
      }
      if (data) element.scrollTo(data.left, clampScrollTop(element, data.top));
      else if (restoredAs.has(element)) element.scrollTo(0, 0); // it stands where another text was read
      element.removeAttribute('data-scroll-awaited');
      restoredAs.set(element, name);
    }
  }

  function watchGrowth({ children }: HTMLElement) {
    for (const child of children) {
      if (!watched.has(child)) sizes.observe(child);
      watched.add(child);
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

  const changes = new MutationObserver(() => restore());
  const sizes = new ResizeObserver(() => restore(true));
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
