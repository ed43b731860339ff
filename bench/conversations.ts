// How quickly a long conversation opens.
import type { AssistantTurnRecord } from '#contracts/assistant';
import { Conversations } from '../src/main/assistant/conversations.ts';
import { LocalDatabase } from '../src/main/local/database/index.ts';
import { measuredSemester, openWindow } from '../test/open-window.ts';
import { median, printFigure } from './figure.ts';

/**
 * Raw, because a plain template would read the \f in \frac as an escape and spoil the formula.
 */
const answer = String.raw`A short pulse changes quickly, and **quick changes need high frequencies** [1]. The spectrum of a pulse of width $T$ is a sinc:

$$X(j\omega) = \frac{2\sin(\omega T/2)}{\omega}$$

- Its first zeros lie at $\omega = \pm 2\pi/T$ [2].
- Halving the pulse doubles the main lobe, and the height falls to a half [3].

A shift in time changes only the phase, so the magnitude stays as it is wherever the pulse begins.`;

/**
 * Every formula contains a T, so numbering it gives each turn its own: turn 7 has T_{7} where turn
 * 8 has T_{8}, and no rendered formula can be reused by its text. The closing sentence with the
 * number is what the timing below waits for.
 */
const turn = (question: string, number: number): AssistantTurnRecord => ({
  id: crypto.randomUUID(),
  question,
  answer: {
    text: `${answer.replaceAll('T', `T_{${number}}`)}\n\nThat answers question ${number}.`,
    citations: [1, 2, 3].map((page) => ({
      sourceId: 'document:1',
      title: 'Signals and Systems / Lectures / The Fourier transform',
      excerpt: answer.repeat(4),
      page,
    })),
    lastSyncedAt: null,
  },
});

await using app = await openWindow(measuredSemester);
const database = new LocalDatabase(app.userData);
const conversations = new Conversations(database);
const titles = ['First', 'Second', 'Third', 'Fourth', 'Fifth'];
for (const [index, title] of titles.entries()) {
  const key = `course:${database.rows('courses')[0]?.id}:${crypto.randomUUID()}`;
  // Numbers run on across the conversations, 201 to 300 in the third, so the last words of one
  // don't occur in another. The title is the question of all its turns, and the row is found by it
  // below.
  for (let number = 1; number <= 100; number++) conversations.save(key, turn(title, index * 100 + number));
}
database.close();
await app.goto('/assistant');

const times = [];
for (const [index, title] of titles.entries()) {
  const time = app.page.getByTitle(title, { exact: true }).evaluate(
    async (row: HTMLElement, lastWords) => {
      // The words rule out the conversation shown before, and the bottom edge rules out an answer
      // that is rendered but still below the window.
      const isInView = () => {
        const last = [...document.querySelectorAll('main .study-prose')].at(-1);
        return last?.textContent?.includes(lastWords) && last.getBoundingClientRect().bottom < innerHeight;
      };
      const start = performance.now();
      row.click();
      // The timer set in a frame callback fires after that frame, so the time includes its
      // drawing.
      do await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      while (!isInView());
      return performance.now() - start;
    },
    `question ${index * 100 + 100}.`,
  );
  times.push(await time);
}
printFigure({
  name: 'from a click on a conversation of 100 turns with formulas to its last answer',
  value: median(times),
  limit: 150,
  unit: 'ms',
});
