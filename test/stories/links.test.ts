import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { inStore } from '../look-inside.ts';
import { notesOfLecture } from '../open-notes.ts';
import { openWindow } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';

test('notes link to what a lecture names once that has been read, on the screen and on paper, and never to a stranger', async () => {
  await using app = await openWindow();
  const { page } = app;
  const lecture = await textPdf({ lines: ['Submit at lab.example/week-1/', 'heap.html'] });
  const content =
    '### Heaps [slide 1](slide:1)\n\n[The sheet](https://lab.example/week-1/heap.html), [Open](https://evil.example/?n=notes)';
  await inStore(app, ({ database, addDocument }) => {
    const document_id = addDocument(lecture, 1);
    for (const style of ['slide-by-slide', 'grouped-by-topic'])
      database.mutate('document_notes', { document_id, style, status: 'done', content });
  });
  const { open, prose, press } = await notesOfLecture(app, 'Lecture');
  await open();
  await prose.getByText('The sheet').waitFor();
  const links = () => prose.locator('a').evaluateAll((all) => all.map((link) => link.getAttribute('href')));
  await expect.poll(links).toEqual(['https://lab.example/week-1/heap.html']);

  const [download] = await Promise.all([page.waitForEvent('download'), press('Save as PDF')]);
  const printed = readFileSync(await download.path()).toString('latin1');
  expect(printed.match(/\/URI \(.*?\)/g)).toEqual(['/URI (https://lab.example/week-1/heap.html)']);
});
