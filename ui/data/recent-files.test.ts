/*
 * Checks what opening document 'a' makes of a stored list that is mixed, full or unreadable.
 */
import { expect, test } from 'vitest';
import { readRecentFiles, recordRecentFile } from './recent-files.ts';

test.each([
  ['["b","","a","b",7]', ['a', 'b']],
  ['["1","2","3","4","5"]', ['a', '1', '2', '3', '4']],
  ['{"not":"a list"}', ['a', 'earlier']],
  ['[damaged', ['a', 'earlier']],
])('opening a document after %s', (stored, recent) => {
  // Only a stored value that is no list falls back to this id.
  localStorage.setItem('mivex:recent-document', 'earlier');
  localStorage.setItem('mivex:recent-files', stored);
  recordRecentFile('a');
  expect(readRecentFiles()).toEqual(recent);
});
