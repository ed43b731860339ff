import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { openWindow } from '../open-window.ts';
import { lecturePdf } from '../pdfs/index.ts';
import { notes } from '../pdfs/marks.ts';
import { lookAt } from '../pdfs/other-reader.ts';
import { stampNameOf } from '../pdfs/stamp-name.ts';
import { openStore } from '../pdfs/store.ts';

test('a note saved through the bridge outlives a killed host, and is in the file that Preview gets', async () => {
  await using app = await openWindow({ student: 'new' });
  const store = openStore(app.userData);
  const id = store.addDocument(await lecturePdf(), 3);
  const path = store.pdfs.path(id);
  await store.close();

  const { annotations, appearances } = notes('안녕하세요');
  const marks = {
    annotations,
    appearances: appearances.map((each) => ({ ...each, png: new Uint8Array(each.png) })),
  };
  const saved = await app.page.evaluate(
    async ({ id, marks }) => {
      const { revision } = await window.mivexLocal.pdf({ action: 'read', id });
      return window.mivexLocal.pdf({ action: 'save', id, revision, page: 2, ...marks });
    },
    { id, marks },
  );
  await app.restart({ killed: true });
  const read = await app.page.evaluate(async (id) => {
    await window.mivexLocal.pdf({ action: 'open', id });
    await window.mivexLocal.pdf({ action: 'reveal', id });
    return window.mivexLocal.pdf({ action: 'read', id });
  }, id);

  expect(read).toMatchObject({ ...saved, externalChanges: false, pagesToEmbed: [] });
  expect(lookAt(read.bytes, 2)).toMatchObject({ annotations: [], neededRepair: false });
  await expect.poll(() => app.opened).toEqual([path, path]);
  expect(lookAt(readFileSync(path), 2).annotations).toEqual([
    { name: stampNameOf('note-1'), contents: '안녕하세요' },
  ]);
});
