import { setTimeout as pause } from 'node:timers/promises';
import type { Farewell } from '../port.ts';
import type { Browser } from './browser.ts';
import type { OpenPage } from './pages.ts';

/** A page that neither closes nor asks for this long hangs. */
const patience = 10_000;

/** A page of a site. It closes as in any browser: first it may ask the student about what they have written there. */
export class SitePage {
  readonly #browser: Browser;
  readonly #opened: OpenPage;
  #leaving: Promise<Farewell> | undefined;
  #settle: (farewell: Farewell) => void = () => {};
  #timer: NodeJS.Timeout | undefined;
  /** The kind of question that the page asks now. */
  #question: string | undefined;

  constructor(browser: Browser, opened: OpenPage) {
    this.#browser = browser;
    this.#opened = opened;
    const { page, closed } = opened;
    closed.then(() => this.#settle('left'));
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      this.#question = type;
      if (!this.#leaving) return;
      clearTimeout(this.#timer); // the student may take any time
      this.showQuestion();
    });
    page.on('Page.javascriptDialogClosed', ({ result }) => {
      const question = this.#question;
      this.#question = undefined;
      if (!this.#leaving) return;
      if (question !== 'beforeunload') this.#requestClose();
      else if (result) this.#limitTime();
      else this.#settle('stayed');
    });
  }

  leave(): Promise<Farewell> {
    if (!this.#leaving) {
      const settled = new Promise<Farewell>((resolve) => {
        this.#settle = resolve;
      });
      this.#leaving = settled.finally(() => {
        clearTimeout(this.#timer);
        this.#leaving = undefined;
      });
      // Asked to close, a page whose question is still open would go without another.
      if (!this.#question) this.#requestClose();
    }
    this.showQuestion();
    return this.#leaving;
  }

  /** For a student who has lost sight of it. */
  showQuestion(): void {
    if (this.#question) this.#raise().catch(() => {}); // it has closed meanwhile
  }

  async move(bounds: object): Promise<void> {
    const { windowId } = await this.#window();
    await this.#browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async bringToFront(): Promise<void> {
    await this.#opened.page.send('Page.bringToFront');
  }

  async #raise(): Promise<void> {
    // GNOME keeps a program from raising its windows, but not from restoring one.
    if (process.platform === 'linux') {
      await this.move({ windowState: 'minimized' });
      for (let tries = 0; tries < 20 && (await this.#window()).bounds.windowState !== 'minimized'; tries++)
        await pause(50);
    }
    await this.move({ windowState: 'normal' });
    await this.bringToFront();
  }

  #window() {
    return this.#browser.send('Browser.getWindowForTarget', { targetId: this.#opened.targetId });
  }

  async #requestClose(): Promise<void> {
    this.#limitTime();
    const request = () =>
      this.#opened.page.send('Page.close').then(
        () => true,
        () => false,
      );
    // It is refused while one document follows another.
    while (!(await request()) && this.#leaving) await pause(100);
  }

  #limitTime(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#settle('hanging'), patience);
  }
}
