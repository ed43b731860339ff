/*
 * Checks what a session keeps through reloads and restarts, with a fresh import of the module for
 * each page.
 */
import { beforeEach, expect, test } from 'vitest';

/**
 * A new number makes a new address, so the module runs again and reads its state from storage.
 */
let pages = 0;
const openPage = (): Promise<typeof import('./session.ts')> =>
  import(/* @vite-ignore */ `./session.ts?page=${++pages}`);

/**
 * Local storage stays, because it carries what was left for the update.
 */
async function openWindow() {
  sessionStorage.clear();
  return openPage();
}

beforeEach(() => localStorage.clear());

test.each([
  ['a reload', openPage, false, ['a']],
  ['a restart into an update', openWindow, true, ['a']],
  ['a restart of another kind', openWindow, false, undefined],
])('after %s, the next page knows what it should', async (_, open, isUpdating, known) => {
  const first = await openWindow();
  first.leaveForUpdate(isUpdating);
  first.writeSession('tabs', ['a']);
  expect((await open()).readSession('tabs')).toEqual(known);
  expect((await openWindow()).readSession('tabs')).toBeUndefined();
});
