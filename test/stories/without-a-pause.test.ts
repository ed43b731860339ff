import { afterAll, expect, test } from 'vitest';
import { addLecture } from '../open-lecture.ts';
import { openWindow, shareBrowser } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';

afterAll(shareBrowser());

test('who writes on without a pause, or never lifts the pen, finds it after a crash', async () => {
  await using app = await openWindow();
  const lecture = await addLecture(app, await textPdf({ lines: ['Fourier transform'] }));
  await lecture.open();
  await lecture.press('Pen');
  const isStored = (y: number) => lecture.inOtherReader().colourAt(120, 300 - y) === '#003380';
  const rows: number[] = [];
  do {
    const y = 80 + ((rows.length * 10) % 100);
    await lecture.drag([50, y], [200, y]);
    rows.push(y);
  } while (!isStored(80));

  await lecture.drag([50, 220], [200, 220]);
  await lecture.pull([50, 260], [200, 260]);
  await expect.poll(() => isStored(220)).toBe(true);
  for (let x = 50; !isStored(260); x = 250 - x) await lecture.moveTo([x, 260], 8);
  await app.restart({ killed: true });
  await lecture.open();
  await expect.poll(() => lecture.strokes.count()).toBe(rows.length + 2);
});
