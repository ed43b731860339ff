import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { Stroke } from '#core/schemas/annotations';
import { addLecture } from '../test/open-lecture.ts';
import { openWindow } from '../test/open-window.ts';
import { lecturePdf } from '../test/pdfs/index.ts';
import { percentile, printFigure } from './figure.ts';

/** Loops of the size of handwritten letters, in rows over a slide. */
const handwriting = (count: number): Stroke[] =>
  Array.from({ length: count }, (_, letter) => ({
    id: `letter-${letter}`,
    color: '#121722',
    size: 1.5,
    kind: 'ink',
    createdAt: 0,
    points: Array.from({ length: 24 }, (_, step) => ({
      x: 20 + (letter % 64) * 14.3 + step / 4 + 3 * Math.sin(step / 2 + letter),
      y: 20 + Math.floor(letter / 64) * 16 + 5 * Math.cos(step / 2.7),
      pressure: 0.5,
    })),
  }));

/** For each move of the pen, the time from its event to the end of the frame that shows it. */
const watchLatency = (page: Page) =>
  page.evaluateHandle(() => {
    const times: number[] = [];
    const afterFrame = (run: () => void) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = run;
        port2.postMessage(null);
      });
    addEventListener('pointermove', ({ buttons, timeStamp }) => {
      if (buttons) afterFrame(() => times.push(performance.now() - timeStamp));
    });
    return times;
  });

type Area = { x: number; y: number; width: number; height: number };

/** Lines of loops from a pen that reports every 8 ms, and is lifted for `rest` ms after each. */
async function write(page: Page, area: Area, rest: number) {
  const session = await page.context().newCDPSession(page);
  for (let row = 1; row <= 6; row++) {
    const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', step: number) =>
      session.send('Input.dispatchMouseEvent', {
        type,
        x: area.x + (area.width * (10 + step)) / 140 + 8 * Math.cos(step / 2),
        y: area.y + (area.height * row) / 7 + 14 * Math.sin(step / 2),
        button: 'left',
        buttons: type === 'mouseReleased' ? 0 : 1,
        clickCount: 1,
        pointerType: 'pen',
        force: 0.5,
      });
    await send('mousePressed', 0);
    for (let step = 1; step <= 120; step++) {
      send('mouseMoved', step);
      await pause(8);
    }
    await send('mouseReleased', 120);
    await pause(rest);
  }
}

await using app = await openWindow();
for (const count of [0, 2000]) {
  const lecture = await addLecture(app, await lecturePdf({ pages: 1 }), handwriting(count));
  await lecture.open();
  if (count) await lecture.strokes.last().waitFor();
  await lecture.press('Pen');
  const area = await lecture.layer.boundingBox();
  if (!area) throw new Error('The page is not shown.');
  const times = await watchLatency(app.page);
  const measure = async (rest: number) => {
    await write(app.page, area, rest);
    return times.evaluate((all) => all.splice(0));
  };
  const name = `ink from pointer to line with ${count || 'no'} strokes on the page`;
  const writing = percentile(await measure(150), 0.95);
  printFigure({ name: `${name}, 95th percentile`, value: writing, limit: 16, unit: 'ms' });
  // After this rest, each line begins just as the page is being saved.
  const saving = percentile(await measure(850), 0.95);
  printFigure({ name: `${name}, while it is being saved`, value: saving, unit: 'ms' });
  await lecture.saved();
}
