import { afterAll, expect, test } from 'vitest';
import type { Stroke } from '#core/schemas/annotations';
import { inDatabase, inStore } from '../look-inside.ts';
import { openWindow, shareBrowser } from '../open-window.ts';
import { lecturePdf } from '../pdfs/index.ts';

afterAll(shareBrowser());

const PAGES = 30;
const earlierStroke: Stroke = {
  id: 'old',
  color: '#003380',
  size: 4,
  points: [50, 200].map((x) => ({ x, y: 120, pressure: 0.5 })),
  kind: 'ink',
  createdAt: 0,
};

test('on a slow machine, strokes drawn at once after each jump are kept, above the earlier marks of their pages', async () => {
  await using app = await openWindow();
  const { page } = app;
  const pages = Array.from({ length: PAGES }, (_, index) => index + 1);
  const id = await inStore(app, async (store) => {
    const id = store.addDocument(await lecturePdf({ pages: PAGES }), PAGES);
    for (const page_no of pages)
      store.database.mutate('annotations', { document_id: id, page_no, strokes: [earlierStroke] });
    return id;
  });
  await app.goto(`/study/${id}`);
  await page.getByRole('button', { name: 'Pen', exact: true }).click();
  const area = page.locator('[data-scroll-memory="pdf"]');
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 10 });
  const { x, y, width, height } = (await area.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const jumps = [28, 1, 20, 10, 25, 5];
  for (const number of jumps) {
    await page.evaluate((n) => document.querySelector(`[data-page="${n}"]`)?.scrollIntoView(), number);
    await page.mouse.move(x + width / 4, y + height / 4);
    await page.mouse.down();
    await page.mouse.move(x + width / 2, y + height / 3, { steps: 5 });
    await page.mouse.up();
  }
  expect(await app.close()).toBe(0);
  const marked = inDatabase(app, (database) =>
    database.rows('annotations', 'WHERE document_id = ? ORDER BY page_no', [id]),
  );
  expect(marked.map(({ strokes }) => (strokes as Stroke[]).length)).toEqual(
    pages.map((n) => (jumps.includes(n) ? 2 : 1)),
  );
});
