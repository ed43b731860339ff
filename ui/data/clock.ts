import { useSyncExternalStore } from 'react';
import { seoulDate } from '#shared/seoul';

const MINUTE_MS = 60_000;

const currentMinute = () => Math.floor(Date.now() / MINUTE_MS);

/** Timers slow down while the window is hidden, so coming back looks at the clock too. */
function watchClock(look: () => void): () => void {
  const timer = setInterval(look, 1000);
  addEventListener('focus', look);
  document.addEventListener('visibilitychange', look);
  return () => {
    clearInterval(timer);
    removeEventListener('focus', look);
    document.removeEventListener('visibilitychange', look);
  };
}

/** In Seoul, as YYYY-MM-DD. */
export const useToday = () => useSyncExternalStore(watchClock, () => seoulDate());

/** The time to the minute, which is as exact as classes and deadlines are. */
export const useNow = () => new Date(useSyncExternalStore(watchClock, currentMinute) * MINUTE_MS);
