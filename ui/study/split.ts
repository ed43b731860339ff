// Where the divider may stand. A split is the PDF's share of the workspace, in percent; widths are pixels.
import { clamp } from '#shared/clamp';

export type Pane = 'document' | 'study';

const DIVIDER = 6;
const PDF_MINIMUM = 430;
const STUDY_MINIMUM = 360;
const SNAP_WITHIN = 24;
const UNSNAP_BEYOND = 40;

export const EVEN_SPLIT = 50;
export const ROOM_FOR_BOTH = PDF_MINIMUM + DIVIDER + STUDY_MINIMUM;

const collapsedSplit: Record<Pane, number> = { document: 0, study: 100 };

/** The pane that closes when the divider is let go here. */
function collapseZone(split: number, width: number): Pane | null {
  if (width <= 0) return null;
  const x = (clamp(split, 0, 100) / 100) * width;
  const room = Math.max(0, width - DIVIDER);
  if (x <= Math.min(PDF_MINIMUM / 2, room / 4)) return 'document';
  return room - x <= Math.min(STUDY_MINIMUM / 2, room / 4) ? 'study' : null;
}

function pointerPercent(x: number, { left, width }: { left: number; width: number }): number {
  return width <= 0 ? EVEN_SPLIT : (clamp(x - left, 0, width) / width) * 100;
}

function dragPosition(split: number, width: number, wasSnapped: boolean) {
  const zone = collapseZone(split, width);
  if (zone) return { split: collapsedSplit[zone], snapped: false };
  const held = clamp(split, 0, 100);
  const snapped = (Math.abs(held - EVEN_SPLIT) / 100) * width <= (wasSnapped ? UNSNAP_BEYOND : SNAP_WITHIN);
  return { split: snapped ? EVEN_SPLIT : held, snapped };
}

function finalSplit(split: number, width: number): number {
  if (width <= 0) return EVEN_SPLIT;
  const zone = collapseZone(split, width);
  if (zone) return collapsedSplit[zone];
  if (width < ROOM_FOR_BOTH) return split;
  return clamp(split, (PDF_MINIMUM / width) * 100, ((width - DIVIDER - STUDY_MINIMUM) / width) * 100);
}

function collapsedPane(split: number): Pane | null {
  if (split <= 0) return 'document';
  return split >= 100 ? 'study' : null;
}

function pdfWidth(split: number): string {
  if (split <= 0) return '0px';
  return split >= 100 ? `calc(100% - ${DIVIDER}px)` : `${split}%`;
}

export const splitPaneMath = {
  collapseZone,
  pointerPercent,
  dragPosition,
  finalSplit,
  collapsedPane,
  pdfWidth,
};
