import { expect, test } from 'vitest';
import type { LibraryFolder } from '../data/folders.ts';
import { canMoveFolder, descendantFolderIds, folderDocumentCount, folderPathLabel } from './folder-tree.ts';

const folder = (id: string, parentFolderId: string | null = null): LibraryFolder => ({
  id,
  name: id,
  createdAt: '',
  parentFolderId,
  courseId: 'signals',
});

const [lectures, week1, proofs] = [
  folder('Lectures'),
  folder('Week 1', 'Lectures'),
  folder('Proofs', 'Week 1'),
];
const tree = [proofs, week1, folder('Week 2', 'Lectures'), lectures, folder('Exams')];

test('a folder knows its path, what lies below it and how many documents that holds', () => {
  const documents = ['Lectures', 'Week 2', 'Proofs', 'Proofs', 'Exams', null].map((folderId) => ({
    folderId,
  }));
  expect(folderPathLabel(proofs, tree)).toBe('Lectures / Week 1 / Proofs');
  expect(descendantFolderIds('Lectures', tree)).toEqual(['Week 1', 'Week 2', 'Proofs']);
  expect(descendantFolderIds('Proofs', tree)).toEqual([]);
  expect(['Lectures', 'Week 1'].map((id) => folderDocumentCount(id, tree, documents))).toEqual([4, 2]);
});

test('a lost parent or a circle ends the walk', () => {
  const [one, other] = [folder('One', 'Other'), folder('Other', 'One')];
  expect(folderPathLabel(one, [one])).toBe('One');
  expect(folderPathLabel(one, [one, other])).toBe('Other / One');
  expect(descendantFolderIds('One', [one, other])).toEqual(['Other']);
});

test.for([
  ['into itself', lectures, 'Lectures', 'signals', false],
  ['into its child', lectures, 'Week 1', 'signals', false],
  ['into its grandchild', lectures, 'Proofs', 'signals', false],
  ['to where it is', lectures, null, 'signals', false],
  ['to the root of another course', lectures, null, 'poetry', true],
  ['to the root of its own course', week1, null, 'signals', true],
  ['into another folder', week1, 'Exams', 'signals', true],
] as const)('moving a folder %s', ([, moved, folderId, courseId, isAllowed]) => {
  expect(canMoveFolder(moved, { folderId, courseId }, tree)).toBe(isAllowed);
});
