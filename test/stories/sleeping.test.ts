import { expect, test } from 'vitest';
import { addLecture } from '../open-lecture.ts';
import { openWindow } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';

test('a sleep of the machine costs no ink, before a save or in the middle of one, and leaves no summary hanging', async () => {
  await using app = await openWindow();
  const { page } = app;
  const lecture = await addLecture(app, await textPdf({ lines: ['Fourier transform'] }));
  await lecture.open();
  await lecture.press('Pen');
  await lecture.drag([50, 100], [200, 100]);
  await lecture.saved();

  const warning = page.getByRole('alert').filter({ hasText: 'Nothing is being saved.' });
  await app.sleep(async () => {
    await lecture.drag([50, 120], [200, 120]);
    await page.getByText('Saving…').waitFor();
    await warning.waitFor(); // the page can't know that the host was not killed
  });
  await lecture.saved();
  await warning.waitFor({ state: 'detached' });

  // The host gets the next save, and its answer finds no socket.
  await page.evaluate(() => {
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (frame) {
      send.call(this, frame);
      if (typeof frame !== 'string' || !frame.includes('"action":"save"')) return;
      WebSocket.prototype.send = send;
      this.close();
      document.body.dataset.wasCut = '';
    };
  });
  await lecture.drag([50, 140], [200, 140]);
  await page.locator('[data-was-cut]').waitFor();
  await lecture.drag([50, 160], [200, 160]);

  app.outside.answerNext('/responses', () => new Response(new ReadableStream()));
  await lecture.press('Create summary');
  await expect.poll(() => app.outside.requests.some(({ url }) => url.includes('/responses'))).toBe(true);
  await app.sleep();
  await page.getByRole('button', { name: /Try again|Create summary/ }).click();
  await page.locator('.study-prose').waitFor();

  await app.restart();
  await lecture.open();
  await expect.poll(() => lecture.strokes.count()).toBe(4);
  expect(app.problems.filter((problem) => !problem.includes('net::ERR_'))).toEqual([]);
});
