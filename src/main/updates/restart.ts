import { Failure } from '#contracts/failures';
import type { MainWindow } from '../main-window.ts';
import type { DesktopUpdates } from './desktop-updates.ts';
import type { UpdateWork } from './work.ts';

interface Participants {
  window: Pick<MainWindow, 'isOpen' | 'closing' | 'leaveSites' | 'saveOnClose' | 'close'>;
  updates: DesktopUpdates;
  work: UpdateWork;
  sync: { readonly syncing: boolean; passEnded(): Promise<void> };
}

/** Restarts into a downloaded update without losing work. */
export class UpdateRestart {
  readonly #participants: Participants;
  #state: 'idle' | 'requested' | 'installing' = 'idle';

  constructor(participants: Participants) {
    this.#participants = participants;
  }

  /** While this is true, timers start no work and the window can't be closed. */
  get requested(): boolean {
    return this.#state !== 'idle';
  }

  /** While this is true, new work is refused. */
  get installing(): boolean {
    return this.#state === 'installing';
  }

  /** False when the edits could not be saved or the window is busy closing: the app then works on. */
  async restartForUpdate(): Promise<boolean> {
    const { window, updates, work, sync } = this.#participants;
    if (!window.isOpen || window.closing || this.requested) return false;
    this.#state = 'requested';
    let restarts = false;
    try {
      await this.#finishWork();
      if (!(await window.leaveSites())) throw new Failure('siteStayed');
      if (!(await window.saveOnClose())) return false;
      // The save or the student may have started more work meanwhile.
      do await this.#finishWork();
      while (work.busy || sync.syncing);
      this.#state = 'installing';
      await updates.stage();
      updates.install();
      restarts = true;
      window.close();
      return true;
    } finally {
      if (!restarts) this.#state = 'idle';
    }
  }

  async #finishWork(): Promise<void> {
    await this.#participants.work.drain();
    await this.#participants.sync.passEnded();
  }
}
