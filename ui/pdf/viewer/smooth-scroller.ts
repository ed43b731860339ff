/** With these the student takes the scrolling back. */
export const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowDown',
  'ArrowUp',
  'End',
  'Home',
  'PageDown',
  'PageUp',
  ' ',
  'Spacebar',
]);

/** Pixels a millisecond: the usual top speed, and the one for catching up over a long way. */
const CRUISING_SPEED = 2.5;
const CATCH_UP_SPEED = 20;
const CATCH_UP_MS = 250;
const RESPONSE_PER_MS = 0.022;
const NEAR_ENOUGH = 1;
const FIRST_FRAME_MS = 16;
const LONGEST_FRAME_MS = 32;

export function clampScrollTop(area: Element, top: number): number {
  return Math.max(0, Math.min(top, area.scrollHeight - area.clientHeight));
}

function stepTowards(distance: number, elapsed: number): number {
  const length = Math.abs(distance);
  const easing = length * (1 - Math.exp(-RESPONSE_PER_MS * elapsed));
  const speed = Math.min(CATCH_UP_SPEED, Math.max(CRUISING_SPEED, length / CATCH_UP_MS));
  return Math.sign(distance) * Math.min(easing, speed * elapsed);
}

interface SmoothScrollerOptions {
  readTop(): number;
  writeTop(top: number): void;
  onSettled?(): void;
}

/** Unlike the browser's smooth scrolling, it takes a new target on the way without starting over. */
export function createSmoothScroller({ readTop, writeTop, onSettled }: SmoothScrollerOptions) {
  let motion: { target: number; frame: number; lastTime?: number } | undefined;

  function cancel() {
    if (motion) cancelAnimationFrame(motion.frame);
    motion = undefined;
  }

  function settleAt(top: number) {
    cancel();
    writeTop(top);
    onSettled?.();
  }

  function advance(time: number) {
    if (!motion) return;
    const { target, lastTime = time - FIRST_FRAME_MS } = motion;
    const top = readTop();
    if (Math.abs(target - top) <= NEAR_ENOUGH) return settleAt(target);
    writeTop(top + stepTowards(target - top, Math.min(LONGEST_FRAME_MS, Math.max(1, time - lastTime))));
    if (readTop() === top) return settleAt(top);
    motion = { target, frame: requestAnimationFrame(advance), lastTime: time };
  }

  return {
    moveTo(target: number): void {
      if (!Number.isFinite(target)) return;
      const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
      if (isStill || Math.abs(target - readTop()) <= NEAR_ENOUGH) settleAt(target);
      else if (motion) motion.target = target;
      else motion = { target, frame: requestAnimationFrame(advance) };
    },
    cancel,
    active: (): boolean => motion !== undefined,
  };
}
