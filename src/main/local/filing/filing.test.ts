import { expect, test, vi } from 'vitest';
import type { DreloSource } from '#contracts/drelo';
import { Failure } from '#contracts/failures';
import { createLocalClient } from '#contracts/local-client';
import { openLocalBackend } from '../../../../test/local-backend.ts';
import { automaticMaterialCategory } from './categories.ts';
import { executeOrganizedQuery, materialLocations, setMaterialCategory } from './index.ts';

test.each([
  ['Midterm_Review-2024', 'exam'],
  ['Lecture 5 – Quiz', 'exam'],
  ['기말고사 안내', 'exam'],
  ['ＨＷ3 solutions', 'assignment'],
  ['Week10_slides', 'lecture'],
  ['3주차 강의자료'.normalize('NFD'), 'lecture'],
  ['Assignments overview, weekly example', 'other'],
])('"%s" is filed as %s', (title, category) => {
  expect(automaticMaterialCategory(title)).toBe(category);
});

/** One course, and the page's way to its library. */
function openCourse() {
  const { database, user_id, addDocument } = openLocalBackend();
  const university = database.mutate('universities', { code: 'T', name_en: 'T', name_ko: 'T' });
  const term = database.mutate('terms', { university_id: university.id, year: 2026, semester: 'fall' });
  const course_id = database.mutate('courses', { user_id, term_id: term.id, title: 'Signals' }).id;
  const sources: DreloSource[] = [];
  const materials = { sources: () => sources, activeCourseIds: () => [course_id] };
  const unused = () => Promise.reject();
  const page = createLocalClient(
    (query) => executeOrganizedQuery(database, materials, query),
    unused,
    String,
    unused,
  );
  const nameOf = (id?: string | null) => database.find('folders', id ?? '')?.name ?? null;
  return {
    database,
    page,
    sources,
    add: (title: string) => addDocument({ title, course_id }).id,
    addFolder: (name: string, parent_folder_id?: string) =>
      database.mutate('folders', { user_id, course_id, name, parent_folder_id }).id,
    addSource(fields: Partial<DreloSource>, ...documentIds: string[][]) {
      const versions = documentIds.map((ids) => ({ documentIds: ids }));
      const id = String(sources.length);
      sources.push({
        id,
        remoteId: id,
        courseId: course_id,
        kind: 'file',
        versions,
        ...fields,
      } as DreloSource);
    },
    /** By title, the folder in which the page finds each document. */
    async places() {
      const { data } = await page.from('documents').select('title, folder_id');
      return Object.fromEntries(data?.map(({ title, folder_id }) => [title, nameOf(folder_id)]) ?? []);
    },
    expectedPlaces: () => materialLocations(database, sources).map(({ folderId }) => nameOf(folderId)),
  };
}

test('the student’s own folder is adopted, and a deleted one returns only when it is needed', async () => {
  const { database, add, addFolder, places } = openCourse();
  const lectures = addFolder('Lectures');
  addFolder('Exams', lectures);
  const lecture = add('Lecture 1');
  await places();
  const topLevel = () => database.rows('folders', 'WHERE parent_folder_id IS NULL ORDER BY rowid');
  expect(topLevel().map(({ name }) => name)).toEqual(['Lectures', 'Assignments', 'Exams', 'Other']);
  expect(database.find('documents', lecture)?.folder_id).toBe(lectures);

  database.remove('folders', topLevel()[2]?.id ?? '');
  await places();
  expect(topLevel()).toHaveLength(3);
  add('Quiz 1');
  expect(await places()).toMatchObject({ 'Quiz 1': 'Exams' });
  expect(topLevel()).toHaveLength(4);
});

test('what the student moves stays, even before it was filed, and its next version follows it', async () => {
  const { page, add, addSource, places } = openCourse();
  const [first, renamed] = [add('Week 3'), add('Week 4')];
  await page.from('documents').update({ folder_id: null }).eq('id', first);
  await page.from('documents').update({ title: 'Homework 4' }).eq('id', renamed);
  addSource({ title: 'Week 3.pdf' }, [first], [add('Week 3 · 1–100'), add('Week 3 · 101–120')]);
  expect(await places()).toEqual({
    'Week 3': null,
    'Week 3 · 1–100': null,
    'Week 3 · 101–120': null,
    'Homework 4': 'Assignments',
  });
});

test('a file that is not downloaded is expected where its category says, and a chosen category moves nothing', async () => {
  const { database, sources, add, addSource, places, expectedPlaces } = openCourse();
  const documentId = add('Week 1');
  addSource({ title: 'Week 1.pdf' }, [documentId]);
  addSource({ title: 'data.zip' });
  addSource({ title: 'recording.mp4' });
  addSource({ kind: 'assignment', attachmentFileIds: ['1'] });
  await places();
  expect(setMaterialCategory(database, sources, { documentId, category: 'exam' })).toEqual({
    [documentId]: { category: 'exam', automatic: 'lecture', manual: true },
  });
  expect(expectedPlaces()).toEqual(['Lectures', 'Assignments', 'Other', null]);

  database.remove('documents', documentId);
  expect(expectedPlaces()[0]).toBe('Exams');
  expect(() => setMaterialCategory(database, sources, { documentId, category: null })).toThrow(
    'no longer in your library',
  );
});

test('a row that breaks today’s rules is filed like the others', async () => {
  const { database, add, places } = openCourse();
  add('Lecture 1');
  database.db.exec('UPDATE documents SET page_count = 140');
  expect(await places()).toEqual({ 'Lecture 1': 'Lectures' });
});

test('on a full disk, where nothing can be filed, the library is listed all the same', async () => {
  const { database, page, add } = openCourse();
  add('Lecture 1');
  const logged = vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  vi.spyOn(database, 'transaction').mockImplementationOnce(() => {
    throw new Failure('diskFull');
  });
  const { data, error } = await page.from('documents').select('title');
  expect([data, error]).toEqual([[{ title: 'Lecture 1' }], null]);
  expect(logged).toHaveBeenCalledOnce();
});
