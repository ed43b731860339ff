import { type RefObject, useEffect } from 'react';
import { layOutSoon } from './Gradually.tsx';

/**
 * Lets the browser skip the blocks of a long text that are out of sight, so that its length costs nothing while it
 * grows or scrolls. Each is laid out once first: then it keeps its height, and places in the text can be measured.
 */
export function useSkippedBlocks(text: RefObject<HTMLElement | null>, isLong: boolean): void {
  useEffect(() => {
    const root = text.current;
    if (!root || !isLong) return;
    let width = 0;
    const laidOut = new Set<Element>();
    const sizes = new ResizeObserver((changes) => {
      if (root.clientWidth !== width) {
        width = root.clientWidth;
        requestAnimationFrame(() => layOut(root.children));
        return;
      }
      for (const { target } of changes) if (target !== root) laidOut.add(target);
      // After this frame, which would otherwise be laid out twice.
      layOutSoon(() => {
        // A block that can be skipped would number its formulas from one again.
        for (const block of laidOut)
          if (!block.querySelector('.eqn-num')) block.setAttribute('data-laid-out', '');
        laidOut.clear();
      });
    });
    function layOut(blocks: Iterable<Element>) {
      for (const block of blocks) {
        laidOut.delete(block);
        block.removeAttribute('data-laid-out');
        sizes.unobserve(block); // so that it is measured again, even if its size stays
        sizes.observe(block);
      }
    }
    const contents = new MutationObserver((changes) => {
      const changed = changes.flatMap(({ target, addedNodes }) =>
        target === root ? [...addedNodes] : target,
      );
      layOut(new Set(changed.flatMap((node) => blockAround(node, root) ?? [])));
    });
    sizes.observe(root);
    contents.observe(root, { childList: true, characterData: true, subtree: true });
    return () => {
      sizes.disconnect();
      contents.disconnect();
    };
  }, [text, isLong]);
}

function blockAround(node: Node, root: Element): Element | undefined {
  let block: Node | null = node;
  while (block && block.parentNode !== root) block = block.parentNode;
  return block instanceof Element ? block : undefined;
}
