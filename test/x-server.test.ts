import { expect, test } from 'vitest';
import { testsWithoutXServer } from '../scripts/x-server.ts';

test('a Mac leaves out the tests that need an X server, and only those', () => {
  const leftOut = testsWithoutXServer('darwin');
  expect(leftOut).toContain('test/desktop/menu.test.ts');
  expect(leftOut).not.toContain('test/desktop/hidden-pages.test.ts');
  expect(testsWithoutXServer('linux')).toEqual([]);
});
