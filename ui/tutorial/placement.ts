import type { Stop } from './stops.ts';

export type Edges = Record<'top' | 'right' | 'bottom' | 'left', number>;
export type Size = Record<'width' | 'height', number>;
type Look = Pick<Stop, 'spotlightPadding' | 'flushSpotlight' | 'inside'>;

const GAP = 16;
const CARD_WIDTH = 340;
const PADDING: Edges = { top: 8, right: 8, bottom: 8, left: 8 };
const PANE_HEADER = 60;

/** The ringed part of the window, which stays bright and usable. */
export function spotlightHole(stop: Look, target: Edges, view: Size): Edges {
  const padding = stop.spotlightPadding ?? PADDING;
  const inset = stop.flushSpotlight ? 0 : 4;
  return {
    top: Math.max(inset, target.top - padding.top),
    right: Math.min(view.width - inset, target.right + padding.right),
    bottom: Math.min(view.height - inset, target.bottom + padding.bottom),
    left: Math.max(inset, target.left - padding.left),
  };
}

/** Below, above, right or left of the hole, whichever has room first; else within it. */
export function placeCard(stop: Look, target: Edges, view: Size, height: number) {
  const hole = spotlightHole(stop, target, view);
  const width = Math.min(CARD_WIDTH, view.width - 2 * GAP);
  const farRight = view.width - width - GAP;
  const left = Math.min(farRight, Math.max(GAP, target.left));
  const at = (top: number, left: number) => ({
    top: Math.max(GAP, Math.min(view.height - height - GAP, top)),
    left,
    width,
  });
  const beside = hole.top + (stop.flushSpotlight ? GAP : 0);

  if (view.height - hole.bottom >= height + 2 * GAP) return at(hole.bottom + GAP, left);
  if (hole.top >= height + 2 * GAP) return at(hole.top - GAP - height, left);
  if (view.width - hole.right >= width + GAP) return at(beside, hole.right + GAP);
  if (hole.left >= width + GAP) return at(beside, hole.left - GAP - width);
  if (stop.inside === 'window-corner') return at(GAP, GAP);
  if (stop.inside === 'below-header') return at(hole.top + PANE_HEADER, left);
  return at(hole.bottom + GAP, farRight);
}
