import { expect, test } from 'vitest';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { sourceOf } from './source.ts';
import { DreloStore } from './store.ts';

const course = { id: 'c', remoteId: 7, title: '', term: '', selected: true, lastSyncedAt: null, error: null };
const page = (id: number, title: string) =>
  sourceOf({ course, origin: 'https://lms.example', now: new Date(0) }, 'page', { id, title });
const titlesIn = (store: DreloStore) => store.sources().map(({ title }) => title);

test('what a rolled-back transaction saved is forgotten, so that the next pass saves it again', () => {
  const { database } = openLocalBackend();
  const store = new DreloStore(database);
  const saveAndFail = (...sources: ReturnType<typeof page>[]) =>
    database.transaction(() => {
      for (const source of sources) store.saveSources([source]);
      throw new Error('The disk is full.');
    });

  database.transaction(() => {
    store.saveSources([page(1, 'Kept')]);
    expect(() => saveAndFail(page(3, 'Inner'))).toThrow('full');
  });
  expect(() => saveAndFail(page(1, 'Changed'), page(1, 'Changed twice'), page(2, 'New'))).toThrow('full');
  expect(titlesIn(store)).toEqual(['Kept']);

  expect(store.saveSources([page(2, 'New')])).toBe(true);
  expect(titlesIn(new DreloStore(database))).toEqual(['Kept', 'New']);
});
