import {
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  Link,
  Outlet,
  RouterProvider,
} from '@tanstack/react-router';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { registerPendingSave } from '../data/pending-saves.ts';
import { AppToaster } from '../kit/toast.tsx';
import { FileTabs } from './FileTabs.tsx';
import { useLeaveGuard } from './leave-guard.ts';
import { usePlace } from './place.ts';

const documents = ['Fourier', 'Laplace'].map((title) => ({ id: title, title }));
vi.stubGlobal('mivexLocal', { query: async () => ({ data: documents, error: null }) });

function Frame() {
  return (
    <>
      <FileTabs documentId={usePlace().documentId} />
      <Link to="/study/$documentId" params={{ documentId: 'Fourier' }}>
        Recent
      </Link>
      <Outlet />
      <AppToaster />
    </>
  );
}

function Study() {
  useLeaveGuard();
  return null;
}

/** Two open lectures; the student has written in the second, and the test decides how its save ends. */
async function withUnsavedInk() {
  const root = createRootRoute({ component: Frame });
  const study = createRoute({ getParentRoute: () => root, path: '/study/$documentId', component: Study });
  const history = createMemoryHistory({ initialEntries: ['/study/Fourier'] });
  const router = createRouter({ routeTree: root.addChildren([study]), history });
  await render(<RouterProvider router={router} />);
  await expect.element(page.getByRole('tab', { name: 'Fourier' })).toBeVisible();
  await router.navigate({ to: '/study/$documentId', params: { documentId: 'Laplace' } });

  const save = vi.fn(async () => {});
  onTestFinished(registerPendingSave(save));
  return { save, path: () => history.location.pathname };
}

const waysOut = {
  'a link': page.getByRole('link', { name: 'Recent' }),
  'another tab': page.getByRole('tab', { name: 'Fourier' }),
  'closing its tab': page.getByRole('button', { name: 'Close Laplace tab' }),
};

test.for(Object.entries(waysOut))('leaving a lecture by %s waits until its ink is saved', async ([, way]) => {
  const { save, path } = await withUnsavedInk();
  save.mockRejectedValueOnce(new Error('The disk is full.'));
  await way.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.');
  await expect.element(page.getByRole('tab', { selected: true })).toHaveTextContent('Laplace');

  let finish = () => {};
  save.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  await way.click();
  expect(path()).toBe('/study/Laplace');
  finish();
  await expect.poll(path).toBe('/study/Fourier');
});
