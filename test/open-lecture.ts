import { readFileSync } from 'node:fs';
import type { PageAnnotations } from '#core/schemas/annotations';
import { button } from './controls.ts';
import type { OpenWindow } from './open-window.ts';
import { lookAt } from './pdfs/other-reader.ts';
import { openStore } from './pdfs/store.ts';

/** Page units: points from the top left of the page as it is shown. */
export type Place = [x: number, y: number];

/** Puts a PDF into the library; what it returns works on its first page as a student's hand would. */
export async function addLecture(
  app: Pick<OpenWindow, 'page' | 'goto' | 'userData'>,
  pdf: Uint8Array,
  strokes?: PageAnnotations['strokes'],
) {
  const { page } = app;
  const store = openStore(app.userData);
  const id = store.addDocument(pdf, 1);
  const path = store.pdfs.path(id);
  if (strokes) store.database.mutate('annotations', { document_id: id, page_no: 1, strokes });
  await store.close();
  const layer = page.locator('[data-page="1"]').getByLabel('Drawing layer');

  async function moveTo([x, y]: Place, steps = 1) {
    const [left, top] = await layer.evaluate(
      (svg: SVGSVGElement, place) => {
        const point = DOMPoint.fromPoint(place).matrixTransform(svg.getScreenCTM() ?? undefined);
        return [point.x, point.y] as const;
      },
      { x, y },
    );
    await page.mouse.move(left, top, { steps });
  }

  /** Leaves the button down. */
  async function pull(from: Place, to: Place) {
    await moveTo(from);
    await page.mouse.down();
    await moveTo(to, 8);
  }

  return {
    id,
    path,
    layer,
    strokes: layer.locator('path'),
    moveTo,
    pull,
    async open() {
      await app.goto(`/study/${id}`);
      await layer.waitFor();
    },
    press: (name: string) => button(page, name).click(),
    async drag(from: Place, to: Place) {
      await pull(from, to);
      await page.mouse.up();
    },
    saved: () => page.getByText('Saved to PDF').waitFor(),
    /** What another reader makes of the stored file now. */
    inOtherReader: () => lookAt(readFileSync(path)),
  };
}
