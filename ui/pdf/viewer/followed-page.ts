// The page that the notes follow. It is slower to change than the current page, and skips none.

const STILL_IN_VIEW = 0.25;
const CLEAR_LEAD = 0.18;

/** The ratios say how much of each page is in view. */
export function settleFollowedPage(
  shown: number,
  best: number,
  shownRatio: number,
  bestRatio: number,
): number {
  if (shownRatio <= 0) return best;
  return shownRatio <= STILL_IN_VIEW && bestRatio - shownRatio >= CLEAR_LEAD ? best : shown;
}

/** Walks to its target by one page a frame. */
export function createPageFollowAnimator(onPage: (page: number) => void) {
  let shown: number | null = null;
  let target = 0;
  let frame: number | undefined;

  function step() {
    frame = undefined;
    if (shown === target) return;
    shown = shown === null ? target : shown + Math.sign(target - shown);
    if (shown !== target) frame = requestAnimationFrame(step);
    onPage(shown);
  }

  return {
    moveTo(page: number): void {
      target = page;
      if (frame === undefined) step();
    },
    cancel(): void {
      if (frame !== undefined) cancelAnimationFrame(frame);
      frame = undefined;
    },
    current: (): number | null => shown,
  };
}
