import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { registerPendingSave, trackLongWork } from '../data/pending-saves.ts';
import { AccountMenu } from '../kit/AccountMenu.tsx';
import { LanguageMenu } from '../kit/LanguageMenu.tsx';
import { AppToaster } from '../kit/toast.tsx';
import { AppearanceSetting, LanguageSetting } from './choices.tsx';

const host = {
  getAppearance: async () => 'light',
  setAppearance: vi.fn(),
  accounts: async () => [{ id: 'mina' }, { id: 'garam', active: true }],
  disconnect: vi.fn(),
  setLongWork: vi.fn(),
};
vi.stubGlobal('mivex', host);

function Choices() {
  return (
    <>
      <AppearanceSetting />
      <LanguageSetting />
      <LanguageMenu />
      <AccountMenu name={null} email={null} />
      <AppToaster />
    </>
  );
}

function show() {
  const routeTree = createRootRoute({ component: Choices });
  return render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() })} />);
}

const select = (name: string) => page.getByRole('combobox', { name });

async function pick(menu: string, row: string) {
  await page.getByRole('button', { name: menu }).click();
  await page.getByRole('menu').getByText(row).click();
}

test.for([
  ['Could not save appearance.', () => select('Appearance').selectOptions('Dark')],
  ['Could not change language.', () => select('Language').selectOptions('한국어')],
  ['Couldn’t save your annotations', () => pick('Language: English', '한국어')],
  ['The disk is full.', () => pick('Account', 'Dark')],
] as const)('while ink cannot be saved, theme and language stay: %s', async ([told, choose]) => {
  onTestFinished(registerPendingSave(() => Promise.reject(new Error('The disk is full.'))));
  await show();
  await choose();
  await expect.element(page.getByRole('alert')).toHaveTextContent(told);
  await expect.element(select('Appearance')).toHaveValue('light');
  await expect.element(select('Language')).toHaveValue('en');
  expect(host.setAppearance).not.toHaveBeenCalled();
  expect(document.cookie).toBe('');
});

test('the language waits for notes and cards that are being made, and says so', async () => {
  let finish = () => {};
  const made = trackLongWork(
    'writing',
    new Promise<void>((resolve) => {
      finish = resolve;
    }),
  );
  await show();
  await select('Language').selectOptions('한국어');
  await expect.element(page.getByRole('alert')).toHaveTextContent('still preparing');
  expect(document.cookie).toBe('');
  finish();
  await made;
});

test('a sign-out that fails says so, and the open menu offers it again', async () => {
  host.disconnect.mockRejectedValueOnce(new Error('The keychain is locked.'));
  await show();
  await pick('Account', 'Disconnect ChatGPT');
  await expect.element(page.getByText('Could not sign out. Please try again.')).toBeVisible();
  await page.getByRole('menuitem', { name: 'Disconnect ChatGPT' }).click();
  await expect.poll(() => host.disconnect.mock.calls).toEqual([['garam'], ['garam']]);
});
