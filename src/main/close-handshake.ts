import { z } from 'zod';
import { text } from '#messages/text';
import type { AppWindow } from './platform/port.ts';

const notSaved = text('Your last edits could not be saved.', '마지막 편집 내용을 저장하지 못했어요.');
const choice = text(
  'Keep Mivex open to try again, or close without saving those edits.',
  '다시 시도하려면 Mivex를 열어 두세요. 저장하지 않고 닫을 수도 있어요.',
);
const keepOpen = text('Keep open', '열어 두기');
const closeAnyway = text('Close without saving', '저장하지 않고 닫기');

const answerSchema = z.strictObject({ id: z.int(), saved: z.boolean() });

/** Has the page save its edits before the window closes. */
export class CloseHandshake {
  readonly #timeLimit: number;
  #waiting: { id: number; finish(saved: boolean): void } | undefined;
  #lastId = 0;

  constructor(timeLimit = 10_000) {
    this.#timeLimit = timeLimit;
  }

  async begin(window: AppWindow): Promise<void> {
    if (this.#waiting) return;
    const saved = await new Promise<boolean>((finish) => {
      const id = ++this.#lastId;
      this.#waiting = { id, finish };
      setTimeout(finish, this.#timeLimit, false).unref();
      window.send('app:before-close', id);
    });
    const closes = saved || (await this.#askStudent(window));
    this.#waiting = undefined;
    if (closes) window.close();
  }

  answer(value: unknown): void {
    const { id, saved } = answerSchema.parse(value);
    if (this.#waiting?.id === id) this.#waiting.finish(saved);
  }

  async #askStudent(window: AppWindow): Promise<boolean> {
    const buttons = [keepOpen(), closeAnyway()];
    const question = { message: notSaved(), detail: choice(), buttons, defaultButton: 0, cancelButton: 0 };
    return (await window.ask(question)) === 1;
  }
}
