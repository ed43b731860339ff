import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { dataOf } from '#contracts/local-client';
import type { Query } from '#contracts/local-query';
import { openLocalBackend } from '../../../../test/local-backend.ts';

function openLibrary() {
  const backend = openLocalBackend();
  const { database, user_id, addDocument } = backend;
  const folder = database.mutate('folders', { user_id, name: 'Week 1' });
  const heaps = addDocument({ title: 'Heaps', page_count: 10, folder_id: folder.id, created_at: '2026' });
  addDocument({ title: 'Hashing', page_count: 20, created_at: '2026' });
  addDocument({ title: 'Tries', page_count: 30, created_at: '2025' });
  return { ...backend, heaps };
}

test.each<[string, (query: Query<'documents'>) => Query<'documents'>, string]>([
  ['a range', (query) => query.gt('page_count', 10).lte('page_count', 20), 'Hashing'],
  ['null', (query) => query.is('folder_id', null).neq('title', 'Tries'), 'Hashing'],
  ['not null', (query) => query.not('folder_id', 'is', null), 'Heaps'],
  ['an empty list', (query) => query.in('title', []), ''],
  ['not in a list', (query) => query.not('title', 'in', '(Heaps,Tries)'), 'Hashing'],
  ['not in an empty list', (query) => query.not('title', 'in', '()').order('title'), 'Hashing Heaps Tries'],
  [
    'a search and a filter',
    (query) => query.or('title.ilike.h%,title.ilike.%RIE_').gte('page_count', 20).order('title'),
    'Hashing Tries',
  ],
  ['ties, ascending', (query) => query.order('created_at'), 'Tries Heaps Hashing'],
  ['ties, descending', (query) => query.order('created_at', { ascending: false }).limit(2), 'Hashing Heaps'],
])('selecting by %s', async (_, narrow, titles) => {
  const rows = await dataOf(narrow(openLibrary().page.from('documents').select()));
  expect(rows.map(({ title }) => title).join(' ')).toBe(titles);
});

test('related rows come as one row, a list or a count', async () => {
  const { database, page, user_id, heaps } = openLibrary();
  database.mutate('document_notes', { document_id: heaps.id });
  for (const starred of [true, false])
    database.mutate('flashcards', { user_id, document_id: heaps.id, front: 'a', back: 'b', starred });
  const selection =
    'title, folders(name, documents(flashcards(starred))), document_notes(status), flashcards(count)';
  expect(await dataOf(page.from('documents').select(selection).order('page_count').limit(2))).toEqual([
    {
      title: 'Heaps',
      folders: { name: 'Week 1', documents: [{ flashcards: [{ starred: true }, { starred: false }] }] },
      document_notes: [{ status: 'pending' }],
      flashcards: [{ count: 2 }],
    },
    { title: 'Hashing', folders: null, document_notes: [], flashcards: [{ count: 0 }] },
  ]);
});

test('the page sees and changes only the rows of its profile', async () => {
  const { database, page, host, heaps } = openLibrary();
  database.statement('UPDATE documents SET user_id = ? WHERE id = ?').run(randomUUID(), heaps.id);
  await page.from('documents').delete().eq('id', heaps.id);
  const counted = { count: 'exact', head: true } as const;
  expect(await page.from('documents').select('id', counted)).toEqual({ data: null, error: null, count: 2 });
  expect((await host.from('documents').select('id', counted)).count).toBe(3);
});

const all = [{ column: 'page_count', op: 'gt', value: 0 }];

test.each([
  [{ table: 'constructor' }, 'Unknown local table'],
  [{ table: 'local_preferences' }, 'Unknown local table'],
  [{ table: 'mock_exam_questions' }, 'Local operation is not permitted'],
  [{ table: 'document_notes', action: 'delete' }, 'Local operation is not permitted'],
  [{ table: 'annotations', action: 'upsert', values: {} }, 'Local operation is not permitted'],
  [{ table: 'mock_exams', select: 'mock_exam_questions(answer)' }, 'Local relation is not permitted'],
  [{ select: 'constructor' }, 'Unknown local column'],
  [{ select: '*, title' }, 'Unknown local column'],
  [{ select: 'folders(name' }, 'Invalid local selection'],
  [{ select: 'title),(id' }, 'Invalid local selection'],
  [{ select: 'terms(id)' }, 'Unknown local relation'],
  [{ select: 'folders(folders(folders(folders(folders(id)))))' }, 'Local relation depth exceeded'],
  [{ order: [{ column: 'rowid', ascending: true }] }, 'Unknown local column'],
  [{ filters: [{ column: 'title', op: 'is', value: true }] }, 'Unsupported local null filter'],
  [{ filters: [{ column: 'title', op: 'in', value: 'Heaps' }] }, 'Invalid local list filter'],
  [{ or: 'title.eq.Heaps' }, 'Unsupported local search expression'],
  [{ action: 'insert' }, 'Missing local row'],
  [{ action: 'delete' }, 'Filtered mutation required'],
  [{ action: 'update', or: 'title.ilike.%', values: { title: 'All' } }, 'Filtered mutation required'],
  [{ action: 'update', filters: all, values: [{ title: 'All' }] }, 'Invalid local update'],
  [{ action: 'update', filters: all, values: { id: randomUUID() } }, 'Cannot reassign local identity'],
  [{ action: 'update', filters: all, values: { title: '' } }, 'title: Too small'],
  [
    { action: 'update', filters: [{ ...all[0], value: 99 }], values: { 'title" = 1 --': 1 } },
    'Unknown local column',
  ],
  [
    { table: 'folders', action: 'update', filters: [{ column: 'name', op: 'neq', value: '' }], values: {} },
    'Empty local update',
  ],
  [
    { table: 'annotations', action: 'upsert', values: {}, onConflict: 'page_no) DO NOTHING --' },
    'onConflict',
  ],
])('%j is refused and changes nothing', (query, message) => {
  const { database } = openLibrary();
  const before = database.rows('documents');
  expect(database.execute({ table: 'documents', action: 'select', ...query })).toEqual({
    data: null,
    error: { message: expect.stringContaining(message), code: 'LOCAL_DB' },
  });
  expect(database.rows('documents')).toEqual(before);
});

test('one bad row undoes the whole insert, while an unmet `single` keeps it', async () => {
  const { database, page, user_id } = openLocalBackend();
  const insert = (...names: string[]) =>
    page.from('folders').insert(names.map((name) => ({ user_id, name })));
  expect((await insert('Good', '')).error).not.toBeNull();
  expect((await insert('One', 'Two').select().single()).error?.code).toBe('PGRST116');
  expect(await insert('Three')).toEqual({ data: null, error: null });
  expect(await dataOf(insert('Four').select('name').single())).toEqual({ name: 'Four' });
  expect(database.rows('folders').map(({ name }) => name)).toEqual(['One', 'Two', 'Three', 'Four']);
});

test('a limit cuts the answer of a write, never the write', async () => {
  const { database, page } = openLibrary();
  const renamed = page.from('documents').update({ title: 'Old', updated_at: '2020' }).gt('page_count', 0);
  expect(await dataOf(renamed.select('title').limit(1))).toEqual([{ title: 'Old' }]);
  expect(database.rows('documents', "WHERE title = 'Old' AND updated_at <> '2020'")).toHaveLength(3);

  const deleted = page
    .from('documents')
    .delete()
    .gt('page_count', 0)
    .select('title', { count: 'exact' })
    .limit(1);
  expect(await deleted).toEqual({ data: [{ title: 'Old' }], error: null, count: 3 });
  expect(await dataOf(page.from('documents').select().maybeSingle())).toBeNull();
});
