import { button } from './controls.ts';
import { inDatabase } from './look-inside.ts';
import type { OpenWindow } from './open-window.ts';

/** A lecture of the semester, with its summary tab. */
export async function notesOfLecture(app: OpenWindow, title: string) {
  const { page } = app;
  const document = inDatabase(app, (database) =>
    database.rows('documents').find((row) => row.title.normalize() === title),
  );
  if (!document) throw new Error(`The semester has no lecture "${title}".`);
  const view = page.locator('[data-tutorial-target="notes-content"]');

  return {
    document,
    view,
    prose: view.locator('.study-prose'),
    press: (name: string) => button(page, name).click(),
    open: () =>
      app.goto(`/study/${document.id}`).then(() => page.locator('[data-page] svg').first().waitFor()),
    finished: () => view.and(page.locator('[aria-busy="false"][data-scroll-ready="true"]')).waitFor(),
    stored: async () =>
      inDatabase(
        app,
        (database) => database.rows('document_notes', 'WHERE document_id = ?', [document.id])[0]?.content,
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
