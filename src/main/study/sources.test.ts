import { expect, test, vi } from 'vitest';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { assertOrderedLecturePaths, downloadSlideImages } from './sources.ts';
import { recordLlmUsage } from './usage.ts';

test('pictures are read from the document’s own folder only', async () => {
  const { files, user_id } = openLocalBackend();
  for (const name of ['one/page-1.jpg', 'one/100%.jpg', 'two/page-1.jpg'])
    files.write('slides', `${user_id}/${name}`, Buffer.from(name));
  const read = (...names: string[]) =>
    downloadSlideImages(
      files,
      'one',
      names.map((name) => `${user_id}/${name}`),
    );

  expect((await read('one/100%.jpg', 'one/page-1.jpg')).map(String)).toEqual([
    'one/100%.jpg',
    'one/page-1.jpg',
  ]);
  for (const name of ['two/page-1.jpg', 'one/../two/page-1.jpg', 'one/a%2Fb.jpg', 'one//page-1.jpg'])
    await expect(read('one/page-1.jpg', name)).rejects.toThrow('Invalid image path');
  await expect(read('one/page-2.jpg')).rejects.toThrow('Could not load the prepared slide images');
});

test.each([[[1, 3, 2]], [[1, 2]]])('pages %j are not those of a lecture of three', (pages) => {
  const paths = pages.map((page) => `me/one/page-${page}.jpg`);
  expect(() => assertOrderedLecturePaths('me', 'one', paths, 3)).toThrow('do not match the lecture pages');
});

test('a use is recorded with its cost, and a record that fails fails nothing else', () => {
  const { database } = openLocalBackend();
  const usage = { documentId: null, feature: 'chat', inputTokens: 1e6, outputTokens: 1e6 } as const;
  recordLlmUsage(database, { ...usage, model: 'gemini-3.5-flash' });
  recordLlmUsage(database, { ...usage, model: 'gpt-6-luna' });
  vi.spyOn(console, 'error').mockReturnValueOnce();
  recordLlmUsage(database, { ...usage, model: 'gpt-6-luna', documentId: crypto.randomUUID() });
  expect(database.rows('llm_usage', 'ORDER BY rowid').map(({ cost_usd }) => cost_usd)).toEqual([10.5, 0]);
});
