import { expect, test, vi } from 'vitest';
import { openLocalBackend } from '../../../../test/local-backend.ts';
import { openSources, versionOf } from '../../../../test/open-sources.ts';
import { localAssistantSources, TextIndex } from './index.ts';

test('a Word or Hangul file is read in the background, once for each version, and opened it is a document', async () => {
  const { parts, semester, addCourse, addLecture, addRecord, storeFile } = openSources(openLocalBackend());
  const course = addCourse('Poetry', true);
  const readText = vi.spyOn(parts.office, 'readText');
  const stored = (text: string) => versionOf([], storeFile(Buffer.from(text)));
  const plan = addRecord(course, 'file', { title: 'Plan.hwp', versions: [stored('Old')] });
  addRecord(course, 'file', { title: 'Film.mp4', versions: [stored('Reel')] });
  addRecord(course, 'file', { title: 'Guide.docx', versions: [versionOf([addLecture(['Opened'])])] });
  const texts = async () => {
    const files = await localAssistantSources(parts, semester, new AbortController().signal);
    return files.filter(({ id }) => id.startsWith('local:')).map(({ text }) => text);
  };

  await parts.textIndex.warm();
  expect([await texts(), readText.mock.calls.length]).toEqual([['Old'], 1]);
  await new TextIndex(parts).warm();
  expect(readText).toHaveBeenCalledOnce();

  parts.store.saveSources([{ ...plan, versions: [...plan.versions, stored('New')] }]);
  expect(await texts()).toEqual(['New']);

  // One with a password is tried once. A question about it finds it without text.
  parts.store.saveSources([{ ...plan, versions: [stored('Locked')] }]);
  readText.mockRejectedValueOnce(new Error('It has a password.'));
  expect([await texts(), await texts(), readText.mock.calls.length]).toEqual([[''], [''], 3]);
});
