import { useBlocker } from '@tanstack/react-router';
import { flushPendingSaves } from '../data/pending-saves.ts';
import { toastFailure } from '../kit/toast.tsx';

/** Whether everything is saved; when it isn't, the student is told why. */
export async function saveBeforeLeaving(): Promise<boolean> {
  try {
    await flushPendingSaves();
    return true;
  } catch (error) {
    toastFailure(error);
    return false;
  }
}

const shouldBlock = async () => !(await saveBeforeLeaving());

/** Every way out of the screen saves first, and ends there when that fails. Closing the window is the host's. */
export function useLeaveGuard(): void {
  useBlocker({ shouldBlockFn: shouldBlock, enableBeforeUnload: false });
}
