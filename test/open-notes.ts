import type { OpenWindow } from './open-window.ts';
import { openStore } from './pdfs/store.ts';
import { answerRequest, type ModelRequest } from './stand-ins/answers/index.ts';
import { eventStream, eventsOf } from './stand-ins/model.ts';

/** Reads or changes the database of a running app. */
export async function inStore<Result>(app: OpenWindow, use: (store: ReturnType<typeof openStore>) => Result) {
  const store = openStore(app.userData);
  try {
    return use(store);
  } finally {
    await store.close();
  }
}

/** A lecture of the semester, with its summary tab. */
export async function notesOfLecture(app: OpenWindow, title: string) {
  const { page } = app;
  const document = await inStore(app, ({ database }) =>
    database.rows('documents').find((row) => row.title.normalize() === title),
  );
  if (!document) throw new Error(`The semester has no lecture "${title}".`);
  const view = page.locator('[data-tutorial-target="notes-content"]');

  return {
    document,
    view,
    prose: view.locator('.study-prose'),
    press: (name: string) => page.getByRole('button', { name, exact: true }).click(),
    open: () =>
      app.goto(`/study/${document.id}`).then(() => page.locator('[data-page] svg').first().waitFor()),
    finished: () => view.and(page.locator('[aria-busy="false"][data-scroll-ready="true"]')).waitFor(),
    stored: () =>
      inStore(
        app,
        ({ database }) => database.rows('document_notes', 'WHERE document_id = ?', [document.id])[0]?.content,
      ),

    /** A stroke on that page, with the pen that is chosen. */
    async drawOn(number: number) {
      const sheet = page.locator(`[data-page="${number}"]`);
      await sheet.evaluate((box) => box.scrollIntoView());
      const layer = sheet.getByLabel(/Drawing layer|그리기 레이어/);
      const y = 40 + 10 * (await layer.locator('path').count());
      await layer.dragTo(layer, { sourcePosition: { x: 60, y }, targetPosition: { x: 200, y: y + 5 } });
    },
  };
}

/** The model writes half of its next answer and waits. Then it ends the answer, or the connection breaks. */
export function stallModel({ outside }: OpenWindow) {
  let goOn = (_: 'end' | 'break') => {};
  const outcome = new Promise<'end' | 'break'>((decide) => {
    goOn = decide;
  });
  const asked = new Promise<void>((tell) =>
    outside.answerNext('/responses', async (request) => {
      const events = eventsOf(answerRequest((await request.json()) as ModelRequest, new Date()));
      tell();
      async function* stalling() {
        yield* events.splice(0, events.length / 2);
        if ((await outcome) === 'break') throw new Error('The connection is gone.');
        yield* events;
      }
      return eventStream(stalling());
    }),
  );
  return { asked, end: () => goOn('end'), breakOff: () => goOn('break') };
}
