import { Failure } from '#contracts/failures';
import type { UpdateInfo } from '#contracts/settings';

/** Where new versions come from, and what puts them in place. Only a packaged build can have one. */
export interface UpdateFeed {
  /** The newest release, when it is newer than this build. Downloads nothing. */
  check(): Promise<{ version: string; notes?: unknown } | null>;
  download(): Promise<void>;
  /** Hands the download to the installer, and returns what that made of it. */
  stage(): Promise<'update-downloaded' | 'update-not-available'>;
  /** Has the staged version replace this one as soon as the program has ended. */
  install(): void;
}

const longestNotes = 4000;
const stageTimeLimit = 10 * 60_000;

/** Offers a newer version once per run. Without a feed there never is one. */
export class DesktopUpdates {
  readonly #feed: UpdateFeed | undefined;
  readonly #hasWindow: () => unknown;
  #checked = false;
  #available: UpdateInfo | undefined;
  #downloadTask: Promise<void> | undefined;

  constructor(feed: UpdateFeed | undefined, hasWindow: () => unknown = () => {}) {
    this.#feed = feed;
    this.#hasWindow = hasWindow;
  }

  /** True as soon as the page has drawn itself: then it asks. */
  get checked(): boolean {
    return this.#checked;
  }

  async check(): Promise<UpdateInfo | null> {
    if (this.#checked) return null;
    this.#checked = true;
    try {
      await this.#hasWindow();
      if (!this.#feed) return null;
      const release = await this.#feed.check();
      if (!release) return null;
      const notes = typeof release.notes === 'string' ? release.notes.trim().slice(0, longestNotes) : '';
      this.#available = { version: release.version, notes };
      return this.#available;
    } catch (error) {
      console.error('Mivex update check failed:', error);
      return null;
    }
  }

  async download(): Promise<void> {
    if (!this.#available || !this.#feed) throw new Failure('updateMissing');
    this.#downloadTask ??= this.#feed.download().catch((error) => {
      this.#downloadTask = undefined;
      console.error('Mivex update download failed:', error); // the window doesn't say why
      throw error;
    });
    await this.#downloadTask;
  }

  async stage(): Promise<void> {
    if (!this.#downloadTask || !this.#feed) throw new Failure('updateNotDownloaded');
    await this.#downloadTask;
    // The app refuses all work meanwhile: an installer that never answers must not lock it for good.
    let timer: NodeJS.Timeout | undefined;
    const silence = new Promise<'silent'>((resolve) => {
      timer = setTimeout(resolve, stageTimeLimit, 'silent');
    });
    try {
      const outcome = await Promise.race([this.#feed.stage(), silence]);
      if (outcome !== 'update-downloaded') throw new Failure('updateNotInstalled');
    } finally {
      clearTimeout(timer);
    }
  }

  install(): void {
    this.#feed?.install();
  }
}
