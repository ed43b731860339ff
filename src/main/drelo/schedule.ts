import type { Desktop } from '../platform/port.ts';
import type { DreloSync } from './sync.ts';

const SYNC_EVERY_MS = 15 * 60_000;
const ANNOUNCEMENTS_EVERY_MS = 2 * 60_000;
const NOTICE_EVERY_MS = 600;

/** Syncs now, on the clock and after sleep, for as long as the program runs. */
export function scheduleSync(
  sync: Pick<DreloSync, 'start' | 'checkAnnouncements'>,
  desktop: Pick<Desktop, 'onWakeUp' | 'onQuit'>,
  isPaused: () => boolean,
): void {
  const start = () => isPaused() || sync.start();
  const check = () => isPaused() || sync.checkAnnouncements();
  const timers = [setInterval(start, SYNC_EVERY_MS), setInterval(check, ANNOUNCEMENTS_EVERY_MS)];
  desktop.onWakeUp(start);
  desktop.onQuit(() => timers.forEach(clearInterval));
  start();
}

/** Each notice makes the page load something anew: the first goes at once, those close behind it as one. */
export function throttle(notify: () => void, everyMs = NOTICE_EVERY_MS): () => void {
  let isWaiting = false;
  let hasMore = false;
  return function changed() {
    hasMore = isWaiting;
    if (isWaiting) return;
    isWaiting = true;
    notify();
    setTimeout(() => {
      isWaiting = false;
      if (hasMore) changed();
    }, everyMs).unref();
  };
}
