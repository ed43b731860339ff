import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { NotificationOption, NotificationStatus } from '#contracts/settings';
import { MacNotificationSettings } from './MacNotificationSettings.tsx';

test('a student who has refused notifications is led to System Settings, and finds them allowed on return', async () => {
  const mac: NotificationStatus = {
    announcements: false,
    deadlineChanges: false,
    reminders: false,
    permission: 'ask',
  };
  const answer = (change: Partial<NotificationStatus>) => ({ ...Object.assign(mac, change) });
  const set = vi
    .fn(
      async (option: NotificationOption, enabled: boolean): Promise<NotificationStatus> => ({
        ...answer({ [option]: enabled }),
        tested: enabled,
      }),
    )
    .mockImplementationOnce(async () => answer({ permission: 'denied' }))
    .mockRejectedValueOnce(new Error('No answer.'));
  const openSystemSettings = vi.fn(async () => answer({}));
  vi.stubGlobal('mivex', { notifications: { status: async () => answer({}), set, openSystemSettings } });
  await render(<MacNotificationSettings />);
  const announcements = page.getByRole('checkbox', { name: 'New announcements' });
  const systemSettings = page.getByRole('button', { name: 'Open System Settings' });

  await announcements.click();
  await systemSettings.click();
  await expect.element(announcements).not.toBeChecked();
  expect(openSystemSettings).toHaveBeenCalledOnce();

  mac.permission = 'allowed';
  dispatchEvent(new Event('focus'));
  await expect.element(systemSettings).not.toBeInTheDocument();
  await announcements.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not update');
  await announcements.click();
  await expect.element(announcements).toBeChecked();
  await expect.element(announcements).toHaveFocus();
  await expect.element(page.getByText('If you didn’t see it')).toBeVisible();
  dispatchEvent(new Event('focus')); // back from System Settings, where the advice has led
  await systemSettings.click();
  await announcements.click();
  await expect.element(page.getByText('If you didn’t see it')).not.toBeInTheDocument();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
});
