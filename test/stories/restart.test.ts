import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { type OpenWindow, openWindow } from '../open-window.ts';
import { lecturePdf } from '../pdfs/index.ts';
import { notes } from '../pdfs/marks.ts';
import { lookAt } from '../pdfs/other-reader.ts';
import { openStore } from '../pdfs/store.ts';

/** Sends a save that waits behind many reads, and that the page doesn't ask the close to wait for. */
async function beginSlowSave({ page }: OpenWindow, id: string, note: string) {
  const { annotations, appearances } = notes(note);
  const marks = {
    annotations,
    appearances: appearances.map((each) => ({ ...each, png: new Uint8Array(each.png) })),
  };
  await page.evaluate(
    async ({ id, marks }) => {
      const { pdf } = window.mivexLocal;
      const { revision } = await pdf({ action: 'read', id });
      for (let read = 0; read < 200; read++) pdf({ action: 'read', id }).catch(() => {});
      pdf({ action: 'save', id, revision, page: 1, ...marks }).catch(() => {});
    },
    { id, marks },
  );
}

test('across a restart a save is finished, news arrives unasked, and an exam that was being made has failed', async () => {
  await using app = await openWindow();
  const { page, outside } = app;
  await page.locator('[data-sync-status=synced]').waitFor();
  const store = openStore(app.userData);
  const id = store.addDocument(await lecturePdf(), 3);
  const path = store.pdfs.path(id);
  store.database.mutate('mock_exams', {
    user_id: store.database.userId,
    title: 'Midterm practice',
    question_count: 10,
    suggested_duration_minutes: 30,
    difficulty: 'mixed',
    status: 'generating',
  });
  await store.close();
  outside.lms.courses[0]?.lists.announcements.push({
    id: 9001,
    title: 'Bring a calculator',
    message: '<p>Any kind will do.</p>',
    posted_at: new Date().toISOString(),
  });

  await beginSlowSave(app, id, 'Last thought');
  await app.restart();

  expect(lookAt(readFileSync(path)).annotations).toMatchObject([{ contents: 'Last thought' }]);
  await page.getByRole('main').getByText('Bring a calculator').waitFor();
  const restarted = openStore(app.userData);
  expect(restarted.database.rows('mock_exams')).toMatchObject([{ status: 'error' }]);
  await restarted.close();
});
