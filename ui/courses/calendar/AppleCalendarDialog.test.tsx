import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AppleCalendarDialog } from './AppleCalendarDialog.tsx';

test('only a system that has Apple Calendar shows a button for it', async () => {
  const status = vi.fn(async () => ({ title: null, syncing: false, isAbsent: true }));
  vi.stubGlobal('mivex', { appleCalendar: { status, onChange: () => () => {} } });
  const absent = await render(<AppleCalendarDialog />);
  await vi.waitFor(() => expect(status).toHaveBeenCalled());
  await expect.element(page.getByRole('button')).not.toBeInTheDocument();
  await absent.unmount();

  status.mockResolvedValue({ title: null, syncing: false, isAbsent: false });
  await render(<AppleCalendarDialog />);
  await expect.element(page.getByRole('button', { name: 'Connect Apple Calendar' })).toBeVisible();
});

test.each([
  ['Mivex', 'allow full access for Mivex.'],
  [
    'Terminal',
    'allow full access for Terminal. macOS lists it in place of Mivex, which was started from there.',
  ],
])('who has started Mivex from %s reads what to allow', async (program, advice) => {
  const status = async () => ({ title: null, syncing: false });
  const list = async () => ({ error: 'permission', program });
  vi.stubGlobal('mivex', { appleCalendar: { status, list, onChange: () => () => {} } });
  await render(<AppleCalendarDialog />);
  await page.getByRole('button', { name: 'Connect Apple Calendar' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(new RegExp(`${advice}$`));
});
